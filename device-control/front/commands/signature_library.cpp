#include "device-control/front/commands/signature_library.h"

#include <algorithm>

#include "device-control/support/vorn_trace.h"

namespace {

constexpr auto kTag = "CQelVornDev::OnCimCompareP6Signature";

}  // namespace

SignatureLibrary::SignatureLibrary()
    : library_("gbrs.dll"),
      setReferences_(library_.symbol<SetReferences>("setReferenceBanknoteSignatures")),
      findMatching_(library_.symbol<FindMatching>("findMatchingSignatures")),
      getMatching_(library_.symbol<GetMatching>("getMatchingElement")),
      clearResults_(library_.symbol<ClearResults>("clearResults")) {
  if (!isLoaded()) TraceNormal("CQelVornDev::CQelVornDev", "Signatures can't be compared: %s", library_.why());
}

bool SignatureLibrary::setReferences(const References& references) const {
  const auto data = [&](std::size_t side) { return references[side].data(); };
  const auto size = [&](std::size_t side) { return static_cast<std::uint32_t>(references[side].size()); };
  clearResults_();
  const int result = setReferences_(data(0), size(0), data(1), size(1), data(2), size(2), data(3), size(3));
  return TraceFailure(kTag, "m_pfnSetReferenceBanknoteSignatures %d", result) == 0;
}

std::vector<SignatureLibrary::Match> SignatureLibrary::findMatches(const std::filesystem::path& folder) const {
  const int found = findMatching_(folder.c_str());
  if (found < 0)
    TraceError(kTag, "m_pfnFindMatchingSignatures %d", found);
  else
    TraceNormal(kTag, "m_pfnFindMatchingSignatures find %d items", found);
  std::vector<Match> matches;
  for (int index = 0; index < found; ++index) {
    std::array<char, 260> name{};
    const int score = getMatching_(name.data(), name.size(), index);
    if (score < 1) break;
    matches.push_back({{name.begin(), std::ranges::find(name, '\0')}, score});
  }
  return matches;
}
