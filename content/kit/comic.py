"""Try drawings out before they go into the game. Needs librsvg2-bin.

  python3 comic.py show   out.png a.svg b.svg …   drawings side by side, large and at game size
  python3 comic.py pose   hero/hero.svg run out.png   a pose from poses.json
  python3 comic.py sketch hero/hero.svg out.png   the same drawing as pencil on paper
"""
import json, os, subprocess, sys, tempfile
import xml.etree.ElementTree as ET

KIT = os.path.dirname(os.path.abspath(__file__))
CONTENT = os.path.dirname(KIT)
SVG = "http://www.w3.org/2000/svg"
ET.register_namespace("", SVG)


def read(svg):
    """The root of a drawing, with what it takes over by data-like."""
    own = ET.parse(svg).getroot()
    if not own.get("data-like"):
        return own
    root = read(os.path.join(CONTENT, own.get("data-like") + ".svg"))
    places = {g.get("id"): i for i, g in enumerate(root) if g.get("id")}
    for node in own:
        if node.get("id") in places:
            old = root[places[node.get("id")]]
            node.attrib = {**old.attrib, **node.attrib}
            root[places[node.get("id")]] = node
        else:
            root.append(node)
    return root


def text_of(svg):
    return ET.tostring(read(svg), encoding="unicode")


def render(text, png, scale=1, css="", paper="none"):
    """Addresses in a drawing count from content/, so it is drawn from there."""
    with tempfile.NamedTemporaryFile("w", suffix=".css") as sheet, \
         tempfile.NamedTemporaryFile("w", suffix=".svg", prefix=".", dir=CONTENT) as page:
        sheet.write(css), sheet.flush()
        page.write(text), page.flush()
        subprocess.run(["rsvg-convert", "-z", str(scale), "-s", sheet.name, "-b", paper, page.name, "-o", png],
                       check=True)


def read_parts(svg):
    """Every <g data-pivot> in drawing order, points as numbers."""
    parts = {}
    for g in read(svg):
        if g.get("data-pivot"):
            parts[g.get("id")] = {k[5:]: v if k == "data-parent" else [float(n) for n in v.split()]
                                  for k, v in g.attrib.items() if k.startswith("data-")}
    return parts


def size(svg):
    return [float(n) for n in read(svg).get("viewBox").split()][2:]


def page(width, height, inside):
    return f'<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 {width} {height}" width="{width}" height="{height}">{inside}</svg>'


def turn(parts, name, pose):
    """Transform of a part: its own turn about its pivot, inside its parent's."""
    if name not in parts:
        return ""
    x, y = parts[name]["pivot"]
    angle, dx, dy, stretch = (list(pose.get(name, [])) + [0, 0, 0, 1][len(pose.get(name, [])):])
    return (turn(parts, parts[name].get("parent"), pose)
            + f"translate({x + dx} {y + dy}) rotate({angle}) scale({stretch} 1) translate({-x} {-y}) ")


def posed(svg, pose, folder):
    """The figure in a pose, each part drawn on the full canvas so that it stays where it belongs."""
    parts, (w, h), out = read_parts(svg), size(svg), ""
    text = text_of(svg)
    for name in parts:
        png = os.path.join(folder, name + ".png")
        if not os.path.exists(png):
            render(text, png, css=f"svg > g {{ display: none }} #{name} {{ display: inline }}")
        out += f'<image transform="{turn(parts, name, pose)}" width="{w}" height="{h}" href="{png}"/>\n'
    return out


def draw_images(text, out, folder, paper="none"):
    with tempfile.NamedTemporaryFile("w", suffix=".svg", dir=folder) as sheet:
        sheet.write(text), sheet.flush()
        subprocess.run(["rsvg-convert", "-b", paper, sheet.name, "-o", out], check=True)


def show(out, *drawings):
    with tempfile.TemporaryDirectory() as folder:
        x, inside = 20, ""
        for i, svg in enumerate(drawings):
            w, h = size(svg)
            png = os.path.join(folder, f"{i}.png")
            render(text_of(svg), png)
            small = 19.5 / float(read(svg).get("data-scale", 100))  # pixels a world unit at 720 lines
            large = min(1, 500 / h)
            inside += f'<image x="{x}" y="20" width="{w * large}" height="{h * large}" href="{png}"/>'
            inside += f'<image x="{x}" y="540" width="{w * small}" height="{h * small}" href="{png}"/>'
            x += max(w * large, w * small) + 20
        draw_images(page(x, 700, inside), out, folder, "#cfd8d0")


def main(command, *rest):
    if command == "show":
        show(*rest)
    elif command == "pose":
        svg, pose, out = rest
        with tempfile.TemporaryDirectory() as folder:
            pose = json.load(open(os.path.join(KIT, "poses.json")))[pose]
            draw_images(page(*size(svg), posed(svg, pose, folder)), out, folder)
    elif command == "sketch":
        svg, out = rest
        drawing = text_of(svg).replace("</style>", '@import url("kit/sketch.css");</style>', 1)
        render(drawing, out, paper="#fbf6e8")


if __name__ == "__main__":
    main(*sys.argv[1:])
