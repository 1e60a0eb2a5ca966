# Flags of every target: warnings, sanitizers, and a linker that drops what is not used.

set(TIDEWELL_SANITIZE "" CACHE STRING "Sanitizers to build with: address, thread or none")

add_compile_options(-Wall -Wextra -Wshadow -Wnon-virtual-dtor -Woverloaded-virtual -Wimplicit-fallthrough
                    -Wno-deprecated-declarations) # libstdc++ 12 uses in stable_sort what it deprecates
if(CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 20)
  # libstdc++ 16 wants each std::expected looked at, which has no flag of its own. Functions still tell what must be.
  add_compile_options(-Wno-unused-value -Wunused-result -Wunused-comparison)
endif()
add_link_options(-fuse-ld=lld -Wl,--as-needed)
include_directories("${CMAKE_SOURCE_DIR}")

if(CMAKE_BUILD_TYPE STREQUAL "Debug")
  add_compile_options(-Werror -O1 -fno-omit-frame-pointer)
  add_compile_definitions(_GLIBCXX_ASSERTIONS) # the library checks how it is used
endif()

if(CMAKE_BUILD_TYPE STREQUAL "Release")
  # What comes from a server comes from strangers. Distributions build their packages so, too.
  add_compile_options(-U_FORTIFY_SOURCE -D_FORTIFY_SOURCE=3 -fstack-protector-strong -fstack-clash-protection)
  if(CMAKE_SYSTEM_PROCESSOR MATCHES "x86_64|i.86")
    add_compile_options(-fcf-protection)
  endif()
  add_link_options(-Wl,-z,relro,-z,now)
endif()

if(TIDEWELL_SANITIZE STREQUAL "address")
  # Coverage for the fuzz targets: they must see into the engine they are linked with.
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=all -fsanitize=fuzzer-no-link)
  add_link_options(-fsanitize=address,undefined)
elseif(TIDEWELL_SANITIZE STREQUAL "thread")
  add_compile_options(-fsanitize=thread)
  add_link_options(-fsanitize=thread)
endif()
