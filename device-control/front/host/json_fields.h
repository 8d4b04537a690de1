// Requests, answers and events as JSON. A structure names its members once, in `void fields(JsonFields&)`, for
// reading and for writing.
//
// Reading is strict, since a number that was changed in silence is money lost: a member has its own type and range,
// and a name that the structure doesn't know is an error. A member that isn't there keeps its default.
#pragma once

#include <concepts>
#include <cstdint>
#include <map>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

using JsonIn = nlohmann::json;           // sorted: many members in a request don't make their look-up slow
using JsonOut = nlohmann::ordered_json;  // as the structures name them

class JsonFields {
 public:
  explicit JsonFields(const JsonIn& from) : in_(&from) {}
  explicit JsonFields(JsonOut& to) : out_(&to) {}

  template <class Value>
  void operator()(const char* name, Value& value) {
    if (out_) {
      write(name, value);
    } else if (const auto member = in_->find(name); member != in_->end()) {
      ++known_;
      if (!read(*member, value) && wrong_.empty()) wrong_ = name;
    }
  }

  // After reading: the member that is wrong, or nothing.
  std::string wrong() const {
    if (!wrong_.empty() || known_ == in_->size()) return wrong_;
    return "an unknown name";
  }

  template <class Value>
  static bool read(const JsonIn& from, Value& to);

 private:
  template <class Value>
  void write(const char* name, Value& value);

  const JsonIn* in_ = nullptr;
  JsonOut* out_ = nullptr;
  std::size_t known_ = 0;
  std::string wrong_;
};

// The first wrong member, empty when all is well.
template <class Record>
std::string readJson(const JsonIn& from, Record& to) {
  if (!from.is_object()) return "no object";
  JsonFields fields(from);
  to.fields(fields);
  return fields.wrong();
}
template <class Element>
std::string readJson(const JsonIn& from, std::vector<Element>& to) {
  return JsonFields::read(from, to) ? "" : from.is_array() ? "an element" : "no list";
}

template <class Value>
JsonOut toJson(Value& value) {
  if constexpr (requires(JsonFields& fields) { value.fields(fields); }) {
    JsonOut object = JsonOut::object();
    object.get_ref<JsonOut::object_t&>().reserve(24);  // to grow, it would copy its members with all that is in them
    JsonFields fields(object);
    value.fields(fields);
    return object;
  } else {
    return value;
  }
}
template <class Element>
JsonOut toJson(std::vector<Element>& list) {
  JsonOut array = JsonOut::array();
  for (Element& element : list) array.push_back(toJson(element));
  return array;
}
template <class Record>
JsonOut toJson(Record&& record) {
  return toJson(record);
}

// One line. Bytes that are no UTF-8 become the replacement character: device text must not stop an answer.
inline std::string lineOf(const JsonOut& json) {
  return json.dump(-1, ' ', false, JsonOut::error_handler_t::replace) + '\n';
}

namespace json_fields {
template <class Value>
constexpr bool isOptional = false;
template <class Value>
constexpr bool isOptional<std::optional<Value>> = true;
template <class Value>
constexpr bool isList = false;
template <class Element>
constexpr bool isList<std::vector<Element>> = true;
}  // namespace json_fields

template <class Value>
bool JsonFields::read(const JsonIn& from, Value& to) {
  if constexpr (std::same_as<Value, bool>) {
    if (from.is_boolean()) to = from.get<bool>();
    return from.is_boolean();
  } else if constexpr (std::integral<Value>) {
    const bool fits = from.is_number_unsigned()  ? std::in_range<Value>(from.get<std::uint64_t>())
                      : from.is_number_integer() ? std::in_range<Value>(from.get<std::int64_t>())
                                                 : false;
    if (fits) to = from.get<Value>();
    return fits;
  } else if constexpr (std::same_as<Value, std::string>) {
    if (from.is_string()) to = from.get_ref<const std::string&>();
    return from.is_string();
  } else if constexpr (json_fields::isOptional<Value>) {
    if (from.is_null() || read(from, to.emplace())) return true;
    to.reset();
    return false;
  } else if constexpr (json_fields::isList<Value>) {
    if (!from.is_array()) return false;
    to.clear();
    to.reserve(from.size());
    for (const JsonIn& element : from)
      if (!read(element, to.emplace_back())) return false;
    return true;
  } else if constexpr (requires(JsonFields& fields) { to.fields(fields); }) {
    return readJson(from, to).empty();
  } else {
    return false;  // only written: extra values
  }
}

template <class Value>
void JsonFields::write(const char* name, Value& value) {
  if constexpr (json_fields::isOptional<Value>) {
    if (value) write(name, *value);
  } else {
    (*out_)[name] = toJson(value);
  }
}
