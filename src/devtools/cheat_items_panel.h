#pragma once
#include "devtools/developer_panel.h"

class Button;
class Package;
class Scrollbar;

// Lists every item of the game by type. A click gives the item to a hero, as a package would.
class CheatItemsPanel : public DeveloperPanel {
public:
    struct ItemOnList {
        Ref<SceneObject> item; // a template
        Ref<SceneObject> itemImage;
        Ref<Button> button;
    };

    Ref<SceneObject> packageTemplate, scrolledItemsListTemplate, itemOnListTemplate;
    Ref<SceneObject> scrolledListsGrid;
    Ref<SceneObject> textInfoObject; // the card of the selected item
    Ref<Scrollbar> verticalScrollbar;
    FIELDS(packageTemplate, scrolledItemsListTemplate, itemOnListTemplate, scrolledListsGrid, textInfoObject,
           verticalScrollbar)

    std::vector<ItemOnList> itemsOnScrolledList; // in the order shown

    static bool IsOpen(); // guns are then made and described without chance and without bonuses

    void Enabled() override;
    void Update() override;
    void Disabled() override;

private:
    void CreateNewLists();
    Routine CreateItemsLists();
    void AddEntry(const Ref<SceneObject>& item, const Ref<SceneObject>& grid);
    void OnButtonSelect(const Ref<SceneObject>& item);
    void OnButtonClick(const Ref<SceneObject>& item);
    void Scroll();

    std::vector<Ref<SceneObject>> listOfScrolledLists;
    Ref<SceneObject> pack;
    Ref<Package> package;
    size_t nextPlayer = 0; // who gets the next item in local co-op
    float prevAxisValue = 0;
};
