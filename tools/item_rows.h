#pragma once
#include "yaml.h"

// Reads a YAML file. In place of each table of items come the documents that it stands for: a template for each row,
// their names, and their entries in the catalogue.
std::vector<Yaml> ReadDocuments(const std::string& path);
