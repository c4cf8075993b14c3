/*
 * Checks what callers send over IPC for moving numbers in and out, then hands it to one of two
 * services. A schema runs before the handler body, so bad input fails before a service is touched.
 * The services are imported inside the handlers, so their modules load on first use and not when
 * this table is built. Channels that take no input skip the check.
 */
import { z } from 'zod'

import { checked, recordOfType, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { porting, portOut } from '#shared/ipcChannels/porting.ts'
import type { PortUpdate } from '#shared/lines/porting.ts'
import { PORT_OUT_ID } from '#shared/lines/portOut.ts'

/**
 * Repeated imports resolve to the same loaded module, so later calls reach the same service object
 * and any state it holds.
 */
const portIn = async () => (await import('./portInService.ts')).portingService
const portOutOf = async () => (await import('./portOutService.ts')).portOutService

const port = strings('portId')
/**
 * Consent has to be literally true, so a signature with false or without the field is refused.
 * Strokes are lists of number pairs, one list per stroke. With exactOptional, strokes and aspect
 * may be left out, but an explicit undefined is refused.
 */
const signature = z.object({
  typedName: z.string(),
  consent: z.literal(true),
  style: z.enum(['drawn', 'typed']),
  strokes: z.array(z.array(z.tuple([z.number(), z.number()]))).exactOptional(),
  aspect: z.number().exactOptional(),
})
const bill = strings('name', 'mime', 'dataB64').extend({ documentType: z.enum(['bill', 'screenshot']).exactOptional() })

const id = z.string().regex(PORT_OUT_ID, 'Invalid id')
/**
 * Both ids may be null or absent here. The rule that just one is given is added separately below,
 * because the PIN channel extends this plain object with its own field.
 */
const either = z.object({ lineId: id.nullish(), faxNumberId: id.nullish() })

type Either = z.output<typeof either>
/**
 * Reduces the pair to a single key: a given faxNumberId is passed on alone, otherwise lineId is.
 * The empty string is there for the type, which needs a string.
 */
const targetOf = ({ lineId, faxNumberId }: Either) => (faxNumberId ? { faxNumberId } : { lineId: lineId ?? '' })

/**
 * The negations turn each id into given or not given, and the two must differ. With both absent
 * the test is true !== true, with both present false !== false, and either way the input is
 * refused. The transform follows the check, so it sees a pair with one real id.
 */
const target = either
  .refine(({ lineId, faxNumberId }) => !lineId !== !faxNumberId, 'Name a line or a fax number')
  .transform(targetOf)

export const portingHandlers: HandlersOf<{ porting: typeof porting; portOut: typeof portOut }> = {
  PORT_CHECK: checked(strings('phoneNumber'), async ({ phoneNumber }) => (await portIn()).check(phoneNumber)),
  PORT_START: checked(
    strings('phoneNumber', 'displayName').extend({ kind: z.enum(['voice', 'fax']) }),
    async ({ phoneNumber, displayName, kind }) => (await portIn()).start(phoneNumber, displayName, kind),
  ),
  PORT_GET: checked(port, async ({ portId }) => (await portIn()).get(portId)),
  // Nothing is sent with this channel, so there is no schema to run.
  PORT_LIST: async () => (await portIn()).list(),
  PORT_UPDATE: checked(port.extend({ details: recordOfType<PortUpdate>() }), async ({ portId, details }) =>
    (await portIn()).update(portId, details),
  ),
  PORT_LOA_PREVIEW: checked(port, async ({ portId }) => (await portIn()).loaPreview(portId)),
  PORT_SIGN_LOA: checked(port.extend({ signature }), async (given) =>
    (await portIn()).signLoa(given.portId, given.signature),
  ),
  PORT_UPLOAD_BILL: checked(port.extend({ file: bill }), async ({ portId, file }) =>
    (await portIn()).uploadBill(portId, file),
  ),
  PORT_SUBMIT: checked(port, async ({ portId }) => (await portIn()).submit(portId)),
  PORT_RESUBMIT: checked(port.extend({ note: z.string().optional() }), async ({ portId, note }) =>
    (await portIn()).resubmit(portId, note),
  ),
  PORT_COMMENT: checked(port.extend({ body: z.string() }), async ({ portId, body }) =>
    (await portIn()).comment(portId, body),
  ),
  PORT_CANCEL: checked(port, async ({ portId }) => (await portIn()).cancel(portId)),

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
