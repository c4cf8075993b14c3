import { asGiven, call } from './define.ts'

/** A line or a fax number, never both. */
type PortOutTarget = { lineId: string } | { faxNumberId: string }

type PortOutAnswer = { ok: true; value: unknown } | { ok: false; status: number; code: string; message: string }

export const porting = {
  check: call('PORT_CHECK', (phoneNumber: string) => ({ phoneNumber })),
  start: call('PORT_START', (phoneNumber: string, displayName: string, kind?: 'voice' | 'fax') => ({
    phoneNumber,
    displayName,
    kind: kind === 'fax' ? kind : ('voice' as const),
  })),
  get: call('PORT_GET', (portId: string) => ({ portId })),
  list: call('PORT_LIST'),
  update: call('PORT_UPDATE', (portId: string, details: unknown) => ({ portId, details })),
  loaPreview: call('PORT_LOA_PREVIEW', (portId: string) => ({ portId })),
  signLoa: call('PORT_SIGN_LOA', (portId: string, signature: unknown) => ({ portId, signature })),
  uploadBill: call('PORT_UPLOAD_BILL', (portId: string, file: unknown) => ({ portId, file })),
  submit: call('PORT_SUBMIT', (portId: string) => ({ portId })),
  resubmit: call('PORT_RESUBMIT', (portId: string, note?: string) => ({ portId, note })),
  comment: call('PORT_COMMENT', (portId: string, body: string) => ({ portId, body })),
  cancel: call('PORT_CANCEL', (portId: string) => ({ portId })),
}

export const portOut = {
  list: call('PORT_OUT_LIST').gives<PortOutAnswer>(),
  get: call('PORT_OUT_GET', (id: string) => ({ id })).gives<PortOutAnswer>(),
  answer: call('PORT_OUT_ANSWER', (id: string, answer: 'mine' | 'not_mine') => ({ id, answer })).gives<PortOutAnswer>(),
  details: call('PORT_OUT_DETAILS', asGiven<PortOutTarget>).gives<PortOutAnswer>(),
  movedAway: call('PORT_OUT_MOVED_AWAY').gives<PortOutAnswer>(),
  setPin: call('PORT_OUT_SET_PIN', (target: PortOutTarget, pin: string) => ({ ...target, pin })).gives<PortOutAnswer>(),
  clearPin: call('PORT_OUT_CLEAR_PIN', asGiven<PortOutTarget>).gives<PortOutAnswer>(),
  revealPin: call('PORT_OUT_REVEAL_PIN', asGiven<PortOutTarget>).gives<PortOutAnswer>(),
  saveStatement: call('PORT_OUT_SAVE_STATEMENT', asGiven<PortOutTarget>).gives<PortOutAnswer>(),
}
