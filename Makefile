# make            build everything into build/
# make run        install what is missing, build, start the program (FILE=a.pdf opens a file)
# make test       install what is missing, build, run the tests
# make test ONLY="base e2e.text_test"   those of a folder in tests, one of the window, or "ui"
# make test SANITIZE=1        the same with a build that ends at every misuse of memory
# make package    build/orvanpdf.deb, for apt to install
# make bench      speed, side by side with other programs (FILE=a.pdf: on that file)
# make check-corpus DIR=...   open, render, change and save every PDF of a folder
# make check-forms DIR=...   fill in every form of a folder and read it with other programs
# make check-redaction DIR=...   black out words in every PDF of a folder and look for them
# make check-edits            make texts of small papers longer and see whether their pages hold
# make check-edits DIR=...    the same with every PDF of a folder; and change words in them
# make check-sanitising DIR=...  remove hidden information from every PDF and look for it
# make check-splitting DIR=...   split every PDF of a folder into pages and look at what each brings
# make check-repairs DIR=...  damage every PDF of a folder and see whether the saved copy is sound
# make fuzz DIR=... SECONDS=...   try files without end, then damage the PDFs of a folder at
#                                 random, and see what breaks
# make format     lay out all C++ files

.PHONY: all setup configure build program run test package bench check-corpus check-forms check-redaction check-sanitising check-edits check-splitting check-repairs fuzz format

# A build with the sanitizers has a folder of its own. What other libraries never free is no fault.
preset := $(if $(SANITIZE),sanitize,release)
folder := $(if $(SANITIZE),build-sanitize,build)
ifdef SANITIZE
export ASAN_OPTIONS := detect_leaks=0:allocator_may_return_null=1
export UBSAN_OPTIONS := print_stacktrace=1
endif

all: build

setup:
	@tools/setup.sh tests

configure: setup
	@[ $(folder) = build ] || { mkdir -p $(folder) && ln -sfn ../build/binaries ../build/tessdata $(folder)/; }
	@grep -qs BUILD_TESTING:BOOL=ON $(folder)/CMakeCache.txt && [ -f $(folder)/build.ninja ] || \
		cmake --preset $(preset) -DBUILD_TESTING=ON > $(folder)/configure.log || \
		{ cat $(folder)/configure.log; exit 1; }

build: configure
	@cmake --build $(folder) $(if $(ONLY),--target $(foreach name,$(ONLY),$(firstword $(subst ., ,$(name)))_test))

# Without tests and tools: whoever starts the program waits for what it needs. What only running
# needs is installed meanwhile.
program:
	@tools/setup.sh building
	@[ -f build/build.ninja ] || cmake --preset release -DBUILD_TESTING=OFF > build/configure.log || \
		{ cat build/configure.log; exit 1; }
	@tools/setup.sh & cmake --build build --target orvanpdf screencapture && wait $$!

run: program
	@tools/run.sh "$(FILE)"

test: build
	@ctest --test-dir $(folder) --output-on-failure --timeout 900 --parallel $$(nproc) \
		$(if $(ONLY),--tests-regex "^($$(echo $(ONLY) | tr ' ' '|'))([.]|$$)")

package: program
	@tools/package.sh

bench: build
	@tools/bench.py "$(FILE)"

check-corpus: build
	@tools/check_corpus.py "$(DIR)"

check-forms: build
	@tools/check_forms.py "$(DIR)"

check-redaction: build
	@tools/check_redaction.py "$(DIR)"

check-edits: build
	@tools/check_longer_texts.py $(if $(DIR),"$(DIR)")
	@$(if $(DIR),tools/check_text_edits.py "$(DIR)")

check-sanitising: build
	@tools/check_sanitising.py "$(DIR)"

check-splitting: build
	@tools/check_splitting.py "$(DIR)"

check-repairs: build
	@tools/check_repairs.py "$(DIR)"

fuzz: build
	@tools/check_endless.py
	@$(MAKE) --no-print-directory configure SANITIZE=1
	@cmake --build build-sanitize --target orvanpdf-invoke morvel-sign morvel-verify
	@tools/fuzz.py "$(DIR)" --seconds "$(or $(SECONDS),600)" --jobs "$(or $(JOBS),$$(nproc))"

format:
	@tools/setup.sh format
	@git ls-files '*.cpp' '*.h' | xargs clang-format -i
