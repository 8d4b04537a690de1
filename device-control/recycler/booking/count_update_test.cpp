#include "device-control/recycler/booking/count_update.h"

#include <gtest/gtest.h>

namespace {

// An operation reply of a device with 40 codes in each list. Lists hold the codes {1, 0, 1} and {1, 0, 2}.
class Reply {
 public:
  Reply() : bytes_(12817) {
    for (std::size_t list = 0; list < 6; ++list) {
      const auto at = 2699 + 121 * list;
      for (const auto& [place, value] : {std::pair(0, 2), {1, 1}, {3, 1}, {4, 1}, {6, 2}}) bytes_[at + place] = value;
    }
  }
  Reply& notes(std::size_t unit, std::size_t list, std::size_t place, int count) {
    putNumber(bytes_, 8317 + 486 * unit + 2 * (40 * list + place), 2, count);
    return *this;
  }
  Reply& unknown(std::size_t unit, int count) { return notes(unit, 6, 2, count); }
  Reply& dispensed(std::size_t unit, int count) {
    putNumber(bytes_, 12697 + 20 * unit + 12, 4, count);
    return *this;
  }
  void book(OPERATIONINFO& record, const CountOptions& options = {}, bool signedCounts = false) const {
    BookingState state;
    bookCounts(record, OperationReply(bytes_, {40, signedCounts}), {}, options, state);
  }

 private:
  std::vector<Byte> bytes_;
};

struct Record : OPERATIONINFO {
  Record() {
    for (const int id : {1, 2, 0}) {
      NOTETYPEINFO type;
      type.usNoteID = id;
      type.ulValues = 100 * id;
      if (id) type.device.code = {{1, 0, static_cast<Byte>(id)}};
      noteTypes.append(type);
    }
    physicalUnits.count = kUnits;
    for (std::size_t i = 0; i < kUnits; ++i) {
      if (i != 1) physicalUnits[i].noteNumbers.append({1, 0, 0});
      if (i != 0) physicalUnits[i].noteNumbers.append({2, 0, 0});
      if (i >= kCassettes) physicalUnits[i].noteNumbers.append({0, 0, 0});
    }
  }
  const PCUINFO& unit(std::size_t place) const { return physicalUnits[place]; }
};

TEST(CountUpdate, CassettesTakeTheDevicesFigures) {
  Record record;
  record.physicalUnits[2].ulCount = 5;
  record.physicalUnits[2].usPStatus = kUnitMissing;
  // Cassette A isn't set for note 2, and its row of another list doesn't count.
  Reply()
      .notes(0, 0, 0, 40000)
      .notes(0, 0, 1, 7)
      .notes(0, 1, 0, 9)
      .unknown(0, 2)
      .dispensed(0, 10)
      .notes(2, 2, 0, 1)
      .book(record);
  EXPECT_EQ(record.unit(0).ulCount, 40002);
  EXPECT_EQ(record.unit(0).noteNumbers[0].ulCount, 40000);
  EXPECT_EQ(record.unit(0).ulDispensedCount, 10);
  EXPECT_EQ(record.unit(2).ulCount, 5);

  Reply().notes(0, 0, 0, -3).book(record, {}, true);
  EXPECT_EQ(counted(record.unit(0).ulCount), -3);
}

TEST(CountUpdate, ARetractIsOneOperation) {
  Record record;
  const auto twelve = Reply().notes(kRetractUnit, 0, 0, 9).notes(kRetractUnit, 1, 1, 2).unknown(kRetractUnit, 1);
  for (int round = 0; round < 2; ++round) {  // the second one tells nothing new
    twelve.book(record);
    const auto& retract = record.unit(kRetractUnit);
    EXPECT_EQ(retract.ulCount, 1);
    EXPECT_EQ(retract.ulInterCashInCount, 12);
    EXPECT_EQ(retract.ulCashInCount, 12);
    EXPECT_EQ(record.retractOperations, 1);
  }
}

TEST(CountUpdate, ForgeriesCountAsRetractsUnlessTheyHaveAUnitOfTheirOwn) {
  Record record;
  Reply().notes(kForgeryUnit, 0, 0, 4).book(record);
  EXPECT_EQ(record.unit(kRetractUnit).ulCount, 1);
  EXPECT_EQ(record.unit(kRetractUnit).ulCashInCount, 4);
  EXPECT_EQ(record.unit(kRetractUnit).ulInterCashInCount, 0);
  // The first notes of the retract unit itself, while the forgery unit stays as it is.
  Reply().notes(kForgeryUnit, 0, 0, 4).notes(kRetractUnit, 0, 0, 3).book(record);
  EXPECT_EQ(record.unit(kRetractUnit).ulCount, 2);
  EXPECT_EQ(record.unit(kRetractUnit).ulCashInCount, 7);

  Record p6;
  p6.p6Control = 1;
  Reply().notes(kForgeryUnit, 0, 0, 4).book(p6);
  EXPECT_EQ(p6.unit(kForgeryUnit).ulCount, 4);
  EXPECT_EQ(p6.unit(kRetractUnit).ulCashInCount, 0);
}

}  // namespace
