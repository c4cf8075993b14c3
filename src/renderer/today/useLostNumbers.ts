/*
 * Lists the numbers a practice has lost or is about to lose to another provider without anybody
 * here confirming it. Two sources feed the list: moves that are over, loaded by readLost and
 * reloaded on the "port-out" signal, and requests still under way, read from the port-out data on
 * phone lines and fax numbers. Finished moves come first and can be marked as seen, which hides
 * them through a stored list of ids.
 */
import { useStore } from '#renderer/data/kept/createStore.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useFaxNumbers } from '#renderer/fax/model/useFaxNumbers.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { lineWentUnanswered, shortDay } from '#renderer/porting/out/portOutWords.ts'
import { movedUnanswered, valueOf } from '#renderer/porting/out/usePortOuts.ts'
import { formatLineNumber } from '#shared/clients/phone.ts'
import { toLinePortOut } from '#shared/lines/portOut.ts'
import { WAITING_DAYS } from '#shared/messages/waiting.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { textsIn } from '#shared/values/read.ts'

export interface LostNumber {
  id: string
  path: string
  title: string
  detail: string
  /** Absent while the number is still here. */
  onSeen?: () => void
}

/**
 * Ids of finished moves that somebody has seen. Requests under way never get in here, as they
 * carry no onSeen.
 */
const seenNumbers = storedValue('kivo.today.lostNumbers', textsIn)

/** The numbers that moved away lately, except those whose move somebody here confirmed. */
async function readLost() {
  const { portOut } = window.kivo
  const moved = valueOf(await portOut.movedAway())
  // A move whose date can't be parsed gives NaN, fails this comparison and is left out.
  const lately = moved.filter(({ movedAwayAt }) => Date.parse(movedAwayAt) > Date.now() - WAITING_DAYS * DAY_MS)
  const lost = lately.map(async (number) => {
    const unanswered = await movedUnanswered(number)
    // Strictly false means that somebody confirmed the move. Any other result keeps the number, so
    // a failed lookup shows it rather than hiding a loss.
    return unanswered === false ? [] : [{ ...number, unanswered }]
  })
  return (await Promise.all(lost)).flat()
}

/**
 * A request of another phone company goes ahead if nobody answers it within a day or so. Whoever comes back from a
 * holiday must hear that clients now call somebody else.
 */
export function useLostNumbers(enabled: boolean): LostNumber[] {
  const { data: moved = [] } = useLoad({
    key: ['today', 'lostNumbers'],
    load: readLost,
    live: { signals: ['port-out'], pollMs: false },
    enabled,
  })
  const { data: lines = [] } = useServerLines()
  const { numbers: faxNumbers } = useFaxNumbers(enabled && kivoConfig.practiceScope)
  const seen = useStore(seenNumbers)
  // This has to stay below the hooks, which must run on every render. It is needed because
  // useServerLines takes no `enabled` and may have lines to show regardless.
  if (!enabled) return []

  // Lines and fax numbers name their fields differently, so both are brought into one shape before
  // the same test is applied to them.
  const numbers = [
    ...lines.map(({ id, display_name: name, telnyx_number: phone, port_out: portOut }) => ({
      id,
      name,
      phone,
      portOut,
    })),
    ...faxNumbers.map(({ id, displayName: name, phoneNumber: phone, portOut }) => ({ id, name, phone, portOut })),
  ]
  const moving = numbers.flatMap(({ id, name, phone, portOut }) => {
    const request = toLinePortOut(portOut)
    if (!request || !lineWentUnanswered(request)) return []
    const number = formatLineNumber(phone)
    return {
      id,
      path: `/lines/port-out/${encodeURIComponent(request.id)}`,
      title: `${name || number} is moving to another provider`,
      detail: `Nobody here confirmed the request to move ${number}.`,
    }
  })
  // Filtering by the seen ids happens on each render rather than in readLost, so a number
  // disappears without another load. Voice numbers lead to a page of their own, other kinds to the
  // list of lines.
  const gone = moved
    .filter(({ id }) => !seen.includes(id))
    .map(({ id, kind, displayName, number, movedAwayAt, unanswered }) => ({
      id,
      path: kind === 'voice' ? `/lines/moved/${encodeURIComponent(id)}` : '/lines',
      title: `${displayName || formatLineNumber(number)} moved to another provider on ${shortDay(movedAwayAt)}`,
      detail: `${formatLineNumber(number)} no longer reaches you.${unanswered ? ' Nobody here confirmed the move.' : ''}`,
      onSeen: () => seenNumbers.set((ids) => [...ids, id]),
    }))
  return [...gone, ...moving]
}
