#include "corekit/corekit.h"
#include <gtest/gtest.h>
#include <thread>
#include "pws.h"
#include "textops/textops.h"

static std::vector<std::string> messages;
int show_alert(std::uint32_t, const char* text) {
  messages.emplace_back(text);
  return 0;
}
#include "global_record.h"
#include "platform/drawing.h"
#include "platform/threads.h"

TEST(blocks, come_zeroed_and_keep_their_contents_and_inner_pointers_when_they_grow) {
  for (int bytes : {0, 1, 40, 100, 5000, 70000}) {
    mem_block* b = mem_alloc(bytes);
    ASSERT_TRUE(is_valid(b));
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(b->data) % 16, 0u);
    EXPECT_EQ(b->header->capacity, bytes);
    ASSERT_TRUE(std::all_of(b->data, b->data + bytes, [](auto c) { return c == 0; }));
    std::memset(b->data, 0xAB, bytes);
    b->record = b->data + bytes / 2;
    for (int add : {1, 7, 30, 100000}) {
      const int before = b->header->capacity;
      ASSERT_TRUE(mem_grow(b, add));
      ASSERT_EQ(b->header->capacity, before + add);
      ASSERT_TRUE(std::all_of(b->data + bytes, b->data + before + add, [](auto c) { return c == 0; }));
    }
    EXPECT_TRUE(std::all_of(b->data, b->data + bytes, [](auto c) { return c == 0xAB; }));
    EXPECT_EQ(b->record, b->data + bytes / 2);
    EXPECT_EQ(b->cache, nullptr);
    mem_free(b);
    EXPECT_FALSE(is_valid(b));
    mem_free(b);
  }
  mem_free(nullptr);
  EXPECT_EQ(mem_alloc(-1), nullptr);
}

TEST(blocks, a_used_area_comes_zeroed_again) {
  for (int n = 0; n < 100; ++n) {
    mem_block* b = mem_alloc(700);
    ASSERT_TRUE(std::all_of(b->data, b->data + 700, [](auto c) { return c == 0; }));
    std::memset(b->data, 0xFF, 700);
    mem_free(b);
  }
}

TEST(blocks, the_table_is_whole_again_after_threads_have_used_all_of_it) {
  for (int round = 0; round < 3; ++round) {
    std::atomic<int> got = 0;
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
      threads.emplace_back([&] {
        std::vector<mem_block*> blocks;
        while (mem_block* b = mem_alloc(10)) blocks.push_back(b);
        got += int(blocks.size());
        while (got < 9900) std::this_thread::yield();
        for (mem_block* b : blocks) mem_free(b);
      });
    for (auto& t : threads) t.join();
    EXPECT_GE(got, 9900);
  }
  std::vector<mem_block*> all;
  while (mem_block* b = mem_alloc(10)) all.push_back(b);
  EXPECT_EQ(all.size(), 10000u);
  for (mem_block* b : all) mem_free(b);
}

TEST(blocks, a_record_takes_its_stored_copy_along_and_releases_its_lock_once) {
  static int released;
  released = 0;
  release_record_lock = [](record_buffer* b) {
    EXPECT_TRUE(is_valid(b));
    ++released;
  };
  const auto pair = [] {
    record_buffer *work = mem_alloc(10), *copy = mem_alloc(10);
    work->stored_copy = copy;
    copy->stored_copy = work;
    work->flags = block_flag::lock_held;
    copy->flags = block_flag::stored_copy | block_flag::lock_held;
    return work;
  };
  record_buffer* work = pair();
  record_buffer* copy = work->stored_copy;
  mem_free(copy);
  EXPECT_EQ(released, 0);
  EXPECT_EQ(work->stored_copy, nullptr);
  mem_free(work);
  EXPECT_EQ(released, 1);

  work = pair();
  copy = work->stored_copy;
  mem_free(work);
  EXPECT_EQ(released, 2);
  EXPECT_FALSE(is_valid(copy));
  release_record_lock = nullptr;
}

TEST(trace, tells_the_way_down_and_pops_on_every_way_out) {
  const std::uint16_t before = own_trace.count;
  try {
    trace_scope outer(341);
    outer.step(3);
    trace_scope inner(650);
    inner.step(9);
    EXPECT_EQ(own_trace.entries[before], 341);
    EXPECT_EQ(own_trace.entries[before + 2], 650);
    EXPECT_EQ(own_trace.entries[before + 3], 3);
    throw 1;
  } catch (int) {
  }
  EXPECT_EQ(own_trace.count, before);
}

static int deepest(int levels) {
  trace_scope trace(7);
  trace.step(levels);
  const int below = levels ? deepest(levels - 1) : own_trace.count;
  EXPECT_EQ(own_trace.step, levels);
  return below;
}

TEST(trace, stays_paired_when_the_calls_go_deeper_than_its_room) {
  const std::uint16_t before = own_trace.count;
  EXPECT_EQ(deepest(300), before + 602);
  EXPECT_EQ(own_trace.count, before);
}

TEST(trace, no_thread_stays_bound_to_a_forgotten_task) {
  PWS* const task = reinterpret_cast<PWS*>(64);
  std::atomic<int> step = 0;
  std::thread other([&] {
    trace_scope trace(1);
    own_trace.task = own_trace.current = task;
    step = 1;
    wake(&step);
    wait_until(&step, [&] { return step == 2; });
    EXPECT_EQ(own_trace.task, nullptr);
    EXPECT_EQ(own_trace.current, nullptr);
  });
  wait_until(&step, [&] { return step == 1; });
  std::thread([] { trace_scope trace(1); }).join();
  trace_forget(task);
  step = 2;
  wake(&step);
  other.join();
}

namespace {
std::string argument_seen;
const module_export exports[] = {
    {7, "file",
     [] {
       argument_seen = current_pws()->request_text;
       return 5;
     }},
    {3, "Clear", [] { return 3; }},
    {1, "crash", []() -> int { throw 1; }},
    {2, "next_page",
     [] {
       text_copy_max(current_pws()->request_text, "left", 99);
       return 0;
     }},
};
const module_table modules[] = {{"NV", exports, 4}, {"KO.DLL", exports, 1}};
}

TEST(exports, are_found_by_number_and_by_name) {
  register_module(12, &modules[0]);
  register_module(13, &modules[1]);
  EXPECT_EQ(find_export(12, 3), &exports[1]);
  for (int missing : {-1, 0, 4, 8}) EXPECT_EQ(find_export(12, missing), nullptr);
  for (int missing : {-1, 0, 14, 100000}) EXPECT_EQ(find_export(missing, 7), nullptr);
  for (const module_export& e : exports) EXPECT_EQ(find_export("nv.dll", e.name), &e);
  EXPECT_EQ(find_export("Nv", "CLEAR"), &exports[1]);
  EXPECT_EQ(find_export("ko", "clear"), nullptr);
  EXPECT_EQ(module_number("ko"), 13);
  EXPECT_EQ(module_number("k"), 0);
}

TEST(exports, called_by_name_see_the_argument_and_give_the_text_back) {
  register_module(12, &modules[0]);
  char* const text = current_pws()->request_text;
  text_copy_max(text, "before", 99);
  EXPECT_EQ(call_export("nv", "file", "X"), 0);
  EXPECT_EQ(argument_seen, "X");
  EXPECT_STREQ(text, "before");
  EXPECT_EQ(call_export("nv", "file", ""), 0);
  EXPECT_EQ(argument_seen, "before");
  EXPECT_ANY_THROW(call_export("nv", "crash", "X"));
  EXPECT_STREQ(text, "before");
  call_export("nv", "next_page", "");
  EXPECT_STREQ(text, "left");
  EXPECT_NE(call_export("nv", "unknown", ""), 0);
  EXPECT_EQ(call_export("nv", "", ""), 0);
  EXPECT_NE(call_export("nothing", "", ""), 0);
}

TEST(exports, the_dispatcher_never_waits_for_one_that_ended) {
  register_module(12, &modules[0]);
  PWS* const task = current_pws();
  const auto run = [&](int module, int function) {
    task->call_module = module;
    task->call_function = function;
    task->dispatch_busy = 1;
    return exec_prompt_entry(task);
  };
  EXPECT_EQ(run(12, 7), 5);
  EXPECT_EQ(task->dispatch_busy, 0);
  EXPECT_ANY_THROW(run(12, 1));
  EXPECT_EQ(task->dispatch_busy, 0);
  messages.clear();
  for (int n = 0; n < 2; ++n) EXPECT_EQ(run(12, 99), 0);
  EXPECT_EQ(task->dispatch_busy, 0);
  EXPECT_EQ(messages, std::vector<std::string>{"Function not found: 12, 99"});
}

TEST(numbers, read_and_divide_up_to_their_limits) {
  const struct {
    const char* text;
    std::int64_t value;
  } cases[] = {
      {"", 0},
      {"  12x4", 12},
      {"-7", -7},
      {"+7", 7},
      {"- 7", 0},
      {"\xFF"
       "5",
       0},
      {"007", 7},
      {"12.9", 12},
      {"-9223372036854775808", INT64_MIN},
      {"9223372036854775807", INT64_MAX},
      {"9223372036854775808", INT64_MAX},
      {"-99999999999999999999", INT64_MIN},
  };
  for (const auto& c : cases) EXPECT_EQ(text_to_int64(c.text), c.value) << c.text;
}

TEST(painting, puts_back_what_was_kept) {
  PWS* const task = current_pws();
  task->window_dc = task->output_dc = create_context(40, 30);
  const auto at = [&](int x, int y) { return colour_at(task->window_dc, x, y); };
  fill_background(0, 0, 20, 30);
  fill_box(task->window_dc, {20, 0, 20, 30}, find_brush(rgb(255, 0, 0)));

  EXPECT_EQ(screen_area(area_op::keep, nullptr, 0, 40, 5, 5), nullptr);
  saved_area* const right = screen_area(area_op::keep, nullptr, 20, 30, 100, 100);
  saved_area* const left = screen_area(area_op::keep, nullptr, -5, -5, 10, 10);
  saved_area* const forgotten = screen_area(area_op::keep, nullptr, 0, 0, 10, 10);
  fill_box(task->window_dc, {0, 0, 40, 30}, find_brush(rgb(0, 0, 255)));
  screen_area(area_op::put_back, right, 0, 0, 0, 0);
  screen_area(area_op::put_back_popup, left, 0, 0, 0, 0);
  screen_area(area_op::release, forgotten, 0, 0, 0, 0);
  for (saved_area* area : {left, right, forgotten}) EXPECT_FALSE(is_valid(area));
  EXPECT_EQ(at(39, 29), rgb(255, 0, 0));
  EXPECT_EQ(at(4, 4), rgb(255, 255, 255));
  for (const auto& [x, y] : {std::pair(29, 29), {39, 19}, {5, 4}, {4, 5}})
    EXPECT_EQ(at(x, y), rgb(0, 0, 255));
  destroy_context(task->window_dc);
  task->window_dc = task->output_dc = nullptr;
}

TEST(painting, text_goes_on_behind_the_last) {
  PWS* const task = current_pws();
  get_global_record()->text_colour[1] = rgb(0, 255, 0);
  task->output_dc = create_context(300, 60);
  const auto green = [&] {
    std::vector<int> columns;
    for (int x = 0; x < 300; ++x)
      for (int y = 0; y < 60; ++y)
        if (colour_at(task->output_dc, x, y) == rgb(0, 255, 0)) {
          columns.push_back(x);
          break;
        }
    return columns;
  };
  text_position(2, 1);
  text_out("  ");
  const auto two = green();
  text_out("  ");
  const auto four = green();
  ASSERT_FALSE(two.empty());
  EXPECT_EQ(two.front(), static_cast<int>(two.size()));  // two cells away from the edge, and two wide
  EXPECT_EQ(four.front(), two.front());
  EXPECT_EQ(four.size(), 2 * two.size());
  EXPECT_EQ(colour_at(task->output_dc, two.front(), 0), rgb(255, 255, 255));
  destroy_context(task->output_dc);
  task->output_dc = nullptr;
}
