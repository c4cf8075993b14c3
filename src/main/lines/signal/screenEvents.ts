import { push } from '#main/core/push.ts'
import type { SignalEnvelopeEvent } from '#shared/account/signalEvents.ts'

const COALESCE_MS = 150

const queue = new Map<string, SignalEnvelopeEvent>()
const sentInThisStep = new Set<string>()
let timer: NodeJS.Timeout | undefined

function keyOf(event: SignalEnvelopeEvent): string {
  if ('lineId' in event) return `${event.type}:${event.lineId ?? ''}`
  return 'sessionId' in event ? `${event.type}:${event.sessionId ?? ''}` : event.type
}

function flushStored(): void {
  clearTimeout(timer)
  timer = undefined
  const events = [...queue.values()]
  queue.clear()
  for (const event of events) notifyRenderer(event)
}

/** The screens read only after this step, so the same event again, or one that still waits, would tell them nothing. */
export function notifyRenderer(event: SignalEnvelopeEvent | null): void {
  if (!event) return
  const text = JSON.stringify(event)
  if (JSON.stringify(queue.get(keyOf(event))) === text) queue.delete(keyOf(event))
  if (sentInThisStep.has(text)) return
  sentInThisStep.add(text)
  // No later: a screen may ask while other work of the same turn has yet to run, and would miss what that stores.
  process.nextTick(() => sentInThisStep.delete(text))
  push.toAll('SIGNAL_ENVELOPE', event)
}

/** The screens reload on this event, so it is sent only after the work has settled, successfully or not. */
export async function notifyAfter(work: Promise<unknown>, event: SignalEnvelopeEvent | null): Promise<void> {
  await work.catch(() => {})
  notifyRenderer(event)
}

/** For what is stored one by one: a burst of texts on one line reaches the screens as one event. */
export function notifyStored(event: SignalEnvelopeEvent): void {
  queue.set(keyOf(event), event)
  timer ??= setTimeout(flushStored, COALESCE_MS)
}
