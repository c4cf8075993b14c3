import { z } from 'zod'

import { checked, type HandlersOf } from '#main/ipc/handlers.ts'
import type { porting, portOut } from '#shared/ipcChannels/porting.ts'
import { PORT_OUT_ID } from '#shared/portOut.ts'

const portIn = async () => (await import('./portInService.ts')).portingService
const portOutOf = async () => (await import('./portOutService.ts')).portOutService

const id = z.string().regex(PORT_OUT_ID, 'Invalid id')
const either = z.object({ lineId: id.nullish(), faxNumberId: id.nullish() })

type Either = z.output<typeof either>
const targetOf = ({ lineId, faxNumberId }: Either) => (faxNumberId ? { faxNumberId } : { lineId: lineId ?? '' })

const target = either
  .refine(({ lineId, faxNumberId }) => !lineId !== !faxNumberId, 'Name a line or a fax number')
  .transform(targetOf)

export const portingHandlers: HandlersOf<{ porting: typeof porting; portOut: typeof portOut }> = {
  PORT_CHECK: async ({ phoneNumber }) => (await portIn()).check(phoneNumber),
  PORT_START: async ({ phoneNumber, displayName, kind }) =>
    (await portIn()).start(phoneNumber, displayName, kind === 'fax' ? kind : 'voice'),
  PORT_GET: async ({ portId }) => (await portIn()).get(portId),
  PORT_LIST: async () => (await portIn()).list(),
  PORT_UPDATE: async ({ portId, details }) => (await portIn()).update(portId, details),
  PORT_LOA_PREVIEW: async ({ portId }) => (await portIn()).loaPreview(portId),
  PORT_SIGN_LOA: async ({ portId, signature }) => (await portIn()).signLoa(portId, signature),
  PORT_UPLOAD_BILL: async ({ portId, file }) => (await portIn()).uploadBill(portId, file),
  PORT_SUBMIT: async ({ portId }) => (await portIn()).submit(portId),
  PORT_RESUBMIT: async ({ portId, note }) => (await portIn()).resubmit(portId, note),
  PORT_COMMENT: async ({ portId, body }) => (await portIn()).comment(portId, body),
  PORT_CANCEL: async ({ portId }) => (await portIn()).cancel(portId),

  PORT_OUT_LIST: async () => (await portOutOf()).list(),
  PORT_OUT_GET: checked(z.object({ id }), async (given) => (await portOutOf()).get(given.id)),
  PORT_OUT_ANSWER: checked(z.object({ id, answer: z.enum(['mine', 'not_mine']) }), async (given) =>
    (await portOutOf()).answer(given.id, given.answer),
  ),
  PORT_OUT_DETAILS: checked(target, async (given) => (await portOutOf()).details(given)),
  PORT_OUT_MOVED_AWAY: async () => (await portOutOf()).movedAway(),
  PORT_OUT_SET_PIN: checked(either.extend({ pin: z.string().regex(/^[0-9]{6}$/) }), async ({ pin, ...given }) =>
    (await portOutOf()).setPin(targetOf(given), pin),
  ),
  PORT_OUT_CLEAR_PIN: checked(target, async (given) => (await portOutOf()).clearPin(given)),
  PORT_OUT_REVEAL_PIN: checked(target, async (given) => (await portOutOf()).revealPin(given)),
  PORT_OUT_SAVE_STATEMENT: checked(target, async (given) => (await portOutOf()).saveStatement(given)),
}
