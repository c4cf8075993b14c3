/*
 * Declares the channels for moving phone numbers in, as `porting`, and away, as `portOut`. A move
 * in begins with `start`, whose `PortRecord` stands for the move from then on; the later steps
 * name it by `portId`. The calls of `portOut` wrap their answers in `PortOutResult`.
 */
import type { BillUpload, LoaPreview, LoaSignature, PortCheck, PortRecord, PortUpdate } from '#shared/lines/porting.ts'
import type {
  MovedAwayNumber,
  MoveDetails,
  PortOutRequest,
  PortOutResult,
  PortOutTarget,
} from '#shared/lines/portOut.ts'

import { asGiven, call } from './define.ts'

/**
 * `kind` is 'voice' unless it is exactly 'fax', so the payload has one of the two even when the
 * argument is left out. Most steps answer with the whole `PortRecord`, which can replace the
 * caller's copy; `comment` answers nothing, so use `get` afterwards.
 */
export const porting = {
  check: call('PORT_CHECK', (phoneNumber: string) => ({ phoneNumber })).gives<PortCheck>(),
  start: call('PORT_START', (phoneNumber: string, displayName: string, kind?: 'voice' | 'fax') => ({
    phoneNumber,
    displayName,
    kind: kind === 'fax' ? kind : ('voice' as const),
  })).gives<PortRecord>(),
  get: call('PORT_GET', (portId: string) => ({ portId })).gives<PortRecord>(),
  list: call('PORT_LIST').gives<PortRecord[]>(),
  update: call('PORT_UPDATE', (portId: string, details: PortUpdate) => ({ portId, details })).gives<PortRecord>(),
  loaPreview: call('PORT_LOA_PREVIEW', (portId: string) => ({ portId })).gives<LoaPreview>(),
  signLoa: call('PORT_SIGN_LOA', (portId: string, signature: LoaSignature) => ({
    portId,
    signature,
  })).gives<PortRecord>(),
  uploadBill: call('PORT_UPLOAD_BILL', (portId: string, file: BillUpload) => ({ portId, file })).gives<PortRecord>(),
  submit: call('PORT_SUBMIT', (portId: string) => ({ portId })).gives<PortRecord>(),
  resubmit: call('PORT_RESUBMIT', (portId: string, note?: string) => ({ portId, note })).gives<PortRecord>(),
  comment: call('PORT_COMMENT', (portId: string, body: string) => ({ portId, body })).gives<void>(),
  cancel: call('PORT_CANCEL', (portId: string) => ({ portId })).gives<PortRecord>(),
}

/**
 * `setPin` lays the PIN beside the target's own fields, and being last it wins over a field of
 * that name. For `revealPin`, a null `pin` is an answer, not a failure.
 */
export const portOut = {
  get: call('PORT_OUT_GET', (id: string) => ({ id })).gives<PortOutResult<PortOutRequest>>(),
  answer: call('PORT_OUT_ANSWER', (id: string, answer: 'mine' | 'not_mine') => ({ id, answer })).gives<
    PortOutResult<PortOutRequest>
  >(),
  details: call('PORT_OUT_DETAILS', asGiven<PortOutTarget>).gives<PortOutResult<MoveDetails>>(),
  movedAway: call('PORT_OUT_MOVED_AWAY').gives<PortOutResult<MovedAwayNumber[]>>(),
  setPin: call('PORT_OUT_SET_PIN', (target: PortOutTarget, pin: string) => ({ ...target, pin })).gives<
    PortOutResult<true>
  >(),
  clearPin: call('PORT_OUT_CLEAR_PIN', asGiven<PortOutTarget>).gives<PortOutResult<true>>(),
  revealPin: call('PORT_OUT_REVEAL_PIN', asGiven<PortOutTarget>).gives<PortOutResult<{ pin: string | null }>>(),
  saveStatement: call('PORT_OUT_SAVE_STATEMENT', asGiven<PortOutTarget>).gives<PortOutResult<{ saved: boolean }>>(),
}
