#pragma once

#include <cstddef>

namespace platform {

/// Asks for fresh memory in large pages, which come much faster than many small ones. Does nothing where
/// there is too little of it.
void preferLargePages(void* memory, std::size_t size);

} // namespace platform
