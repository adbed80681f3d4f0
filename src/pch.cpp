// The precompiled library headers hang on this file.
