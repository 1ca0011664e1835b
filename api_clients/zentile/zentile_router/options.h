#pragma once
// Tables that say which values of an option a model offers, and how it replaces the others.
#include "api_clients/zentile/zentile_router/refusals.h"

namespace zentile_router {

// The text that is sent to a provider for an option. If it is nullopt, the option is left out.
using Word = std::optional<std::string_view>;
inline constexpr Word left_out;

// Maps each value of an option to the word for the provider. A table is built in steps, and later steps override
// earlier ones:
//   constexpr auto ratios = Ratios().offer("1:1", {Square, SquareHd}).offer(left_out, {Auto}).otherwise("1:1");
template <Enumeration Option>
class OptionTable {
 public:
  using Values = std::initializer_list<Option>;

  constexpr OptionTable offer(Word word, Values values) const { return with({word, word, true}, values); }
  // Replaces values that the model doesn't offer: with the lower word if the strategy is PayLessDowngrade, and with the
  // higher one otherwise.
  constexpr OptionTable replace_by(Word higher, Word lower, Values values) const {
    return with({higher, lower, false}, values);
  }
  constexpr OptionTable replace_by(Word word, Values values) const { return replace_by(word, word, values); }
  // Replaces all values that no step names.
  constexpr OptionTable otherwise(Word higher, Word lower) const {
    auto table = *this;
    table.others_ = {higher, lower, false};
    return table;
  }
  constexpr OptionTable otherwise(Word word) const { return otherwise(word, word); }
  constexpr OptionTable if_absent(Word word) const {
    auto table = *this;
    table.absent_ = word;
    return table;
  }

  // Returns the word for a value and never fails, unlike pick().
  Word word_for(std::optional<Option> value, Strategy strategy) const {
    if (!value) return absent_;
    return strategy == Strategy::PayLessDowngrade ? cell(*value).lower : cell(*value).higher;
  }
  RouterResult<Word> pick(std::optional<Option> value, Strategy strategy, std::string_view field) const {
    if (value && !cell(*value).is_offered && strategy == Strategy::ErrorOut)
      return unsupported(field, variant_name(*value));
    return word_for(value, strategy);
  }

 private:
  struct Cell {
    Word higher, lower;
    bool is_offered = false;
  };

  constexpr OptionTable with(Cell cell, Values values) const {
    auto table = *this;
    for (Option value : values) table.named_[static_cast<size_t>(value)] = cell;
    return table;
  }
  const Cell& cell(Option value) const {
    const auto& named = named_[static_cast<size_t>(value)];
    return named ? *named : others_;
  }

  std::array<std::optional<Cell>, all_variants<Option>().size()> named_{};
  Cell others_{};
  Word absent_{};
};

using Ratios = OptionTable<CommonAspectRatio>;
using Resolutions = OptionTable<CommonResolution>;

// The tables of most models are based on these.
inline constexpr auto wide_or_tall =
    Ratios()
        .offer("16:9", {CommonAspectRatio::WideSixteenByNine, CommonAspectRatio::Wide})
        .offer("9:16", {CommonAspectRatio::TallNineBySixteen, CommonAspectRatio::Tall});
inline constexpr auto three_ratios =
    wide_or_tall.offer("1:1", {CommonAspectRatio::Square, CommonAspectRatio::SquareHd});
inline constexpr auto five_ratios =
    three_ratios.offer("4:3", {CommonAspectRatio::WideFourByThree}).offer("3:4", {CommonAspectRatio::TallThreeByFour});
inline constexpr auto seven_ratios =
    five_ratios.offer("3:2", {CommonAspectRatio::WideThreeByTwo}).offer("2:3", {CommonAspectRatio::TallTwoByThree});
inline constexpr Ratios::Values any_auto = {CommonAspectRatio::Auto, CommonAspectRatio::Auto2k,
                                            CommonAspectRatio::Auto3k, CommonAspectRatio::Auto4k};
inline constexpr Ratios::Values auto_but_3k = {CommonAspectRatio::Auto, CommonAspectRatio::Auto2k,
                                               CommonAspectRatio::Auto4k};

// Returns how many media to generate at once, which is one by default. Fails if the count is zero. If it is more than
// `most`, fails with the strategy ErrorOut, and returns `most` otherwise.
RouterResult<uint16_t> pick_count(std::optional<uint16_t> count, uint16_t most, Strategy strategy,
                                  std::string_view field);

// Returns the row of a model, or null if the table has none.
template <class Row>
const Row* find_model(std::span<const Row> rows, decltype(Row::model) model) {
  auto row = std::ranges::find(rows, model, &Row::model);
  return row == rows.end() ? nullptr : &*row;
}

}  // namespace zentile_router
