import { push } from '#main/core/push.ts'
import { onKeysOpened } from '#main/keys/keysOpened.ts'
import { idIn, type SignalMessage } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import { matching, RECORD_ID } from '#shared/values/read.ts'

/** Faxes aren't stored on this computer, so the screens are all that has to catch up. */
const pushChange = (kind: 'fax' | 'fax_contact') => async (frame: SignalMessage) => {
  const status = typeof frame.status === 'string' ? frame.status.slice(0, 32) : null
  push.toAll('FAX_CHANGED', { kind, faxId: matching(frame.fax_id, RECORD_ID), status })
  return true
}

onSignal('fax', {
  run: pushChange('fax'),
  event: ({ fax_id, status }) => ({ type: 'fax', faxId: idIn(fax_id), status: matching(status, /^[a-z_]{1,32}$/) }),
  notice: async (frame) => (await import('./faxService.ts')).faxService.noticeOf(frame),
})
onSignal('fax_contact', { run: pushChange('fax_contact') })
// A key that arrives opens faxes and offices that the screens show as locked or not at all.
for (const kind of ['fax', 'fax_contact'] as const)
  onKeysOpened('practice', `${kind}_event_failed`, () => pushChange(kind)({}))
