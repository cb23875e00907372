// The company's switch. A call is a list of parties, and a party has a leg on each phone that rings or talks.

export { reportAfresh } from './afresh.ts';
export { dialIn, requestCallThrough, type CallThrough } from './call-through.ts';
export { blindTransfer, conference, transfer } from './consult.ts';
export { nameOf, referenceOf } from './events.ts';
export { makeCall, phoneOf, pickUp, prepareFeature } from './features.ts';
export * from './numbers.ts';
export * from './phone.ts';
export { hasPickupGroups, pickupCode } from './pickup-group.ts';
export * from './records.ts';
export { inviteDelay, releaseReports } from './report-order.ts';
export { answer, callIn, deflect, dial, hangUp, hold, retrieve, sendDigits } from './switch.ts';
