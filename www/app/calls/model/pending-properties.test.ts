import { expect, test } from 'vitest';
import type { CallV2 } from './call.ts';
import { CALL_DIRECTION } from './constants.ts';
import { setPendingProperty, stampNextCall } from './pending-properties.ts';

test('who awaits a call from a machine gets a colleague’s as what it is', () => {
  setPendingProperty(null, null, 'ZEB_MEET', true, true);
  const ring = (contact: object | null) => {
    const call = { direction: CALL_DIRECTION.INCOMING, contact, props: {} };
    stampNextCall(call as unknown as CallV2);
    return call.props;
  };
  expect([ring({ id: 'c102' }), ring(null), ring(null)]).toEqual([{}, { ZEB_MEET: true }, {}]);
});
