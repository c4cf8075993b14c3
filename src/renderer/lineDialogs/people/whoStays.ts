import { aiWhenOf } from '#shared/lines/lineRouting.ts'
import { isPaused, type RingingPeople, type ServerLine } from '#shared/lines/lines.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'

/** "silent": people of whom no device rings now. */
export type WhoStays = 'nobody' | 'silent' | 'someone'

/**
 * Who answers a line once a person is off it. `ids` are the person's on the line's list, which alone decides where nothing
 * tells of devices.
 */
export function whoStays(
  { members, forwarding_rule: rule }: ServerLine,
  ringing: RingingPeople | null,
  ids: readonly string[],
  now: number,
): WhoStays {
  if (!ringing)
    return listOf(members).some((one) => !ids.includes(textOf(recordOf(one).user_id))) ? 'someone' : 'nobody'
  const others = ringing.people.filter(({ sub }) => !ids.includes(sub))
  if (others.length === 0) return 'nobody'
  const heard = others.some((one) => !isPaused(one, now) && one.devices.some(({ rings }) => rings))
  return heard || aiWhenOf(rule, true) === 'always' ? 'someone' : 'silent'
}

/** Whether calls still reach somebody once a device no longer gets the line. Yes where nothing tells of devices. */
export async function isHeardWithout(lineId: string, deviceId: string): Promise<boolean> {
  const { lineControls } = window.kivo
  const [lines, ringing] = await Promise.all([
    lineControls.all().catch(() => []),
    lineControls.ringing(lineId).catch(() => null),
  ])
  const line = lines.find(({ id }) => id === lineId)
  const people = ringing?.people.map((person) => ({
    ...person,
    devices: person.devices.filter(({ device_id }) => device_id !== deviceId),
  }))
  return !line || !people || whoStays(line, { people }, [], Date.now()) === 'someone'
}

/** Whether somebody else has the key to what came in on a line. Yes where nobody has it even now. */
export async function keyStaysWithout(lineId: string, ids: readonly string[]): Promise<boolean> {
  const links = (await window.kivo.deviceLinks.list(lineId)).filter(({ status }) => status === 'active')
  return links.length === 0 || links.some(({ sub }) => !ids.includes(sub))
}

/** What a line has left once people are off it. */
export interface LineWithout {
  stays: WhoStays
  /** Null when that can't be read. */
  keyStays: boolean | null
}

/** Asks at the moment of the question, since devices come and go. */
export async function readLineWithout(line: ServerLine | undefined, ids: readonly string[]): Promise<LineWithout> {
  if (!line) return { stays: 'someone', keyStays: null }
  const [ringing, keyStays] = await Promise.all([
    window.kivo.lineControls.ringing(line.id).catch(() => null),
    keyStaysWithout(line.id, ids).catch(() => null),
  ])
  return { stays: whoStays(line, ringing, ids, Date.now()), keyStays }
}
