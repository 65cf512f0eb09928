#include "service/derozuriravimage.h"

namespace {

#define CHECK_OFFSET(field, offset) static_assert(offsetof(ESGServiceInfoTag, field) == offset)
CHECK_OFFSET(serviceKey, 1);
CHECK_OFFSET(reserved22, 22);
CHECK_OFFSET(cardExpireDate, 5080);
CHECK_OFFSET(formerNextBillDate, 5084);
CHECK_OFFSET(wendraUserId, 5088);
CHECK_OFFSET(deliverKey, 5140);
CHECK_OFFSET(allowManualCalc, 5155);
CHECK_OFFSET(lastRemindDate, 5158);
CHECK_OFFSET(usageDataActivationDate, 5340);
CHECK_OFFSET(reserved5344, 5344);
CHECK_OFFSET(agreementSubType, 5430);
CHECK_OFFSET(features, 5434);
CHECK_OFFSET(featureUsage, 5446);
CHECK_OFFSET(serviceEndDate, 5456);
CHECK_OFFSET(nextBillDate, 5460);
CHECK_OFFSET(paymentMethod, 5482);
CHECK_OFFSET(cardNumber, 5486);
CHECK_OFFSET(responseStatusTime, 5504);
CHECK_OFFSET(responseStatus, 5508);
CHECK_OFFSET(surcharges, 5512);
#undef CHECK_OFFSET

std::int64_t AddressOf(DataDictAllocator allocate) {
    return static_cast<std::int64_t>(reinterpret_cast<std::uintptr_t>(allocate));
}

// Kind, length, offset. The order is that of the stored fields: company files depend on it.
const VXDataDict fields[] = {
    {dictText, 20, 1},          {dictInteger, 0, 22},
    {dictDate, 0, 24},          {dictDate, 0, 28},
    {dictText, 27, 32},         {dictText, 20, 59},
    {dictText, 5001, 79},       {dictDate, 0, 5080},
    {dictDate, 0, 5084},        {dictText, 32, 5088},
    {dictText, 15, 5140},       {dictFlag, 0, 5155},
    {dictFlag, 0, 5156},        {dictDate, 0, 5158},
    {dictDate, 0, 5162},        {dictDate, 0, 5166},
    {dictDate, 0, 5170},        {dictLong, 0, 5174},
    {dictFlag, 0, 5178},        {dictEnumeration, 0, 5180},
    {dictText, 31, 5184},       {dictText, 61, 5215},
    {dictText, 41, 5276},       {dictText, 21, 5317},
    {dictFlag, 0, 5338},        {dictFlag, 0, 5339},
    {dictDate, 0, 5340},        {dictOldAmount, 9, 5344},
    {dictOldAmount, 9, 5353},   {dictFlag, 0, 5362},
    {dictText, 26, 5363},       {dictText, 32, 5389},
    {dictLong, 0, 5422},        {dictLong, 0, 5426},
    {dictText, 20, 5120},       {dictLong, 0, 5430},
    {dictLong, 0, 5434},        {dictAllocator, AddressOf(UnalignedList<FeatureEntry>::Allocate), 0},
    {dictList, 5434, 5438},     {dictText, 11, 2},
    {dictLong, 0, 14},          {dictEndOfElement, 20, 0},
    {dictArray, 10, 5446},      {dictByte, 0, 0},
    {dictEndOfElement, 1, 0},   {dictDate, 0, 5456},
    {dictDate, 0, 5460},        {dictText, 17, 5464},
    {dictEnumeration, 0, 5482}, {dictText, 17, 5486},
    {dictLong, 0, 5504},        {dictEnumeration, 0, 5508},
    {dictLong, 0, 5512},        {dictAllocator, AddressOf(UnalignedList<Unaligned<DateType32>>::Allocate), 0},
    {dictList, 5512, 5516},     {dictDate, 0, 0},
    {dictEndOfElement, 4, 0},   {dictEnd, 0, 0},
};

} // namespace

const DataDictInfo& ServiceRecordDictionary() {
    constexpr std::uint32_t recordSize = 5526;
    static const DataDictInfo dictionary(fields, recordSize);
    return dictionary;
}

bool ESGServiceCallback::OnRead(std::uint8_t* bytes, std::uint32_t length) {
    for (std::uint32_t i = 0; i < length; ++i) bytes[i] ^= static_cast<std::uint8_t>(i);
    return true;
}
