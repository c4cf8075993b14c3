// What each feature does about the frames of the realtime socket. A frame says what changed, never its content.
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { shortError, warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { untilDone } from '#main/core/session/untilDone.ts'
import { noteRegistration } from '#main/core/wiring.ts'
import type { SignalEnvelopeEvent } from '#shared/account/signalEvents.ts'
import { textOf } from '#shared/values/read.ts'

import { notifyRenderer } from './screenEvents.ts'
import { eventOfLine, type SignalMessage } from './signalRecords.ts'

export interface SignalHandler {
  /**
   * Fetches or stores what changed, and resolves with whether that is done. If it isn't, the work is repeated until it is.
   * Since frames can get lost, it also runs whenever the socket opens. Both times the frame is empty: the work has to find
   * out itself what changed.
   */
  run?: (frame: SignalMessage) => Promise<boolean>
  /** The change is an item of the line's feed, which is read before the screens are notified. */
  ofLine?: boolean
  /** What the screens are told once the work has settled. Null when they need no event. */
  event?: (frame: SignalMessage) => SignalEnvelopeEvent | null
  /** A desktop notification, shown without delaying the rest. */
  notice?: (frame: SignalMessage) => Promise<NotifyRequest | null> | NotifyRequest | null
  /** The log event for a notice that failed. */
  noticeFailed?: string
}

interface Registered extends SignalHandler {
  /** Repeats the work until it is done. */
  catchUp: () => void
}

/** For a kind that no feature knows, perhaps of a newer service: the line's feed tells what it is. */
const UNKNOWN: Registered = {
  ofLine: true,
  event: eventOfLine('line'),
  catchUp: () => {},
}

const handlers = new Map<string, Registered>()

/** A kind is a frame's type, or the content type of an "envelope:new". Each kind belongs to one feature. */
export function onSignal(kinds: string | string[], handler: SignalHandler): void {
  const { run, event } = handler
  const catchUp = untilDone('signal_work_failed', async () => {
    if (!run) return true
    const isDone = await run({})
    if (isDone) notifyRenderer(event?.({}) ?? null)
    return isDone
  })
  for (const kind of [kinds].flat()) {
    noteRegistration(`signal ${kind}`)
    if (handlers.has(kind)) throw new Error(`Two features handle the signal "${kind}".`)
    handlers.set(kind, { ...handler, catchUp })
  }
}

export const kindOf = ({ type, content_type }: SignalMessage): string =>
  textOf(type === 'envelope:new' ? content_type : type)

export function handlerOf(frame: SignalMessage): Registered | undefined {
  return handlers.get(kindOf(frame)) ?? (frame.type === 'envelope:new' ? UNKNOWN : undefined)
}

/** For when the socket opens: what changed before was never announced to this computer. */
export function catchUpOnSignals(): void {
  for (const catchUp of new Set([...handlers.values()].map((handler) => handler.catchUp))) catchUp()
}

export async function runWork({ run, catchUp }: Registered, frame: SignalMessage): Promise<void> {
  const failed = warnOf(logger.warn, 'signal_work_failed', { frame: kindOf(frame) })
  if (run && !(await run(frame).catch(failed))) catchUp()
}

export async function showNotice({ notice, noticeFailed }: SignalHandler, frame: SignalMessage): Promise<void> {
  const isCurrent = sessionEpoch.guard()
  try {
    const request = await notice?.(frame)
    if (request && isCurrent()) notify(request)
  } catch (error) {
    logger.warn(noticeFailed ?? 'signal_notice_failed', { frame: kindOf(frame), error: shortError(error) })
  }
}
