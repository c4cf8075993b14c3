/*
 * Sends a group text and holds the phases around it: composing, sending, unknown and undo. A send
 * counts again, closes the chosen days, then creates the text; reopen travels along in the state
 * so that the days can open again if nothing goes out. A lost answer leads to unknown, which check
 * resolves from the list, and a text sent now can be taken back with undo until its deadline.
 * onCreated runs as soon as the text is known to exist, onSent only when no undo is left and the
 * pane is still open.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { closeDays, type Closing } from '#renderer/lines/hours/closeDays.ts'
import { hasStarted } from '#renderer/messages/group/groupTextWords.ts'
import { reloadGroupTexts } from '#renderer/messages/group/useGroupTexts.ts'
import { sendLaterError } from '#renderer/messages/texting/sendLaterTimes.ts'
import { findCreated, type BulkText, type BulkTextPreview, type CreateAttempt } from '#shared/messages/bulkTexts.ts'
import { useMounted } from '#ui/useMounted.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

import type { GroupCount, GroupTarget } from './useGroupCount.ts'

/**
 * Serves twice: the service is asked to wait this long before it starts, and the undo window here
 * is no longer than this.
 */
const UNDO_SECONDS = 10

const COPY = {
  undone: 'Undone. Nothing was sent.',
  unreachable: 'Kivo couldn’t reach the server. Nothing was sent.',
  timePassed: 'That time has passed or is too close. Pick a later one.',
  countGrew: 'More people would get this than were counted. Nothing was sent. Check the new count, then send.',
  notThere: 'It didn’t go out. You can send it again.',
  checkFailed: 'Kivo still can’t tell whether this group text went out. Check your connection, then check again.',
  undoUnreachable: 'Couldn’t reach the server to undo. Open it in Group texts and cancel it there.',
  notClosed: 'The day couldn’t be closed for bookings. Nothing was sent. Try again, or leave it open for now.',
  stillClosed: 'The day is still closed for bookings. Open it again in your hours.',
  undoneLate: 'Cancelled, but sending had already started.',
}

export type SendState =
  | { phase: 'composing'; note?: string; error?: string; nextAllowedAt?: string | undefined }
  | { phase: 'sending' }
  /** The response was lost. Sending stays shut until a look at the list has succeeded. */
  | { phase: 'unknown'; lookFor: CreateAttempt; reopen: Reopen; error: string; busy?: true }
  | { phase: 'undo'; item: BulkText; deadline: number; reopen: Reopen; error?: string; busy?: true }

/** Opens the days again that were closed along with the appointments. */
type Reopen = () => Promise<unknown>

export interface GroupSendRequest {
  target: GroupTarget
  body: string
  sendAt: number | null
  /** The count that the person saw. */
  shown: BulkTextPreview
  /** The days that are closed for bookings before any appointment is cancelled. */
  closing: Closing | null
}

/** The window's length is measured on the server's clock alone, since this computer's may be off. */
function undoDeadline(item: BulkText, undoUntil: string | null, pressedAt: number): number | null {
  // With created_at at 12:00:00 and undo_until at 12:00:08, the window is 8 seconds from the
  // press, whatever this computer's clock says. A missing undo_until gives NaN, which fails the
  // comparison below, so no undo is offered.
  const windowMs = Date.parse(undoUntil ?? '') - (Date.parse(item.created_at ?? '') || pressedAt)
  const deadline = pressedAt + Math.min(windowMs, UNDO_SECONDS * 1000)
  return deadline > Date.now() && !hasStarted(item) ? deadline : null
}

export function useGroupSend(
  count: GroupCount['count'],
  onSent: (item: BulkText) => void,
  /** Called even if the pane is closed by then. */
  onCreated: (item: BulkText) => void,
) {
  const [state, setState] = useState<SendState>({ phase: 'composing' })
  const toast = useToast()
  const isMounted = useMounted()
  const [isSameSession] = useState(sameSession)

  /** If the pane was closed meanwhile, the person still has to hear of a failure. */
  function moveTo(next: SendState): void {
    if (isMounted()) setState(next)
    else if (isSameSession() && 'error' in next && next.error) toast.error(next.error)
  }
  const fail = (error: string, nextAllowedAt?: string) => moveTo({ phase: 'composing', error, nextAllowedAt })

  function handOn(item: BulkText): void {
    if (isMounted()) onSent(item)
  }

  const takeBack = (reopen: Reopen) => reopen().catch(() => toast.warning(COPY.stillClosed, UNTIL_READ))

  async function create({ target, body, sendAt, shown, closing }: GroupSendRequest): Promise<void> {
    // Someone may have booked or signed up since the count on screen was made.
    const { preview, error } = await count()
    if (!preview) return fail(error ?? COPY.unreachable)
    // Only growth stops a send: 12 shown and 13 now is refused, 11 goes ahead.
    if (
      preview.sendable > shown.sendable ||
      (target.options.cancel_appointments && (preview.would_cancel ?? 0) > (shown.would_cancel ?? 0))
    )
      return fail(COPY.countGrew)
    if (!isSameSession()) return

    // Once an appointment is cancelled, its time could be booked at once.
    const reopen = closing ? await closeDays(closing).catch(() => null) : async () => {}
    // Null means that the closing failed. With nothing to close, reopen is a function that does
    // nothing, so the steps below can call it without asking.
    if (!reopen) return fail(COPY.notClosed)
    if (!isSameSession()) return

    // Taken before the request, so a slow answer uses up part of the undo window instead of
    // stretching it past the server's.
    const pressedAt = Date.now()
    const options = { ...target.options, ...(sendAt === null && { start_after_seconds: UNDO_SECONDS }) }
    const when = sendAt === null ? null : new Date(sendAt).toISOString()
    const answer = await window.kivo.bulkTexts
      .create(target.lineId, target.audience, body.trim(), when, options)
      .catch(async (error: unknown) => {
        // The days are opened again before the error goes on to send, which reports it.
        await takeBack(reopen)
        throw error
      })
    if (!answer.ok) {
      const { lookFor, error, next_allowed_at } = answer
      // The days stay closed here, since the text may exist and its appointments may be cancelled.
      if (lookFor) return moveTo({ phase: 'unknown', lookFor, reopen, error })
      await takeBack(reopen)
      return fail(error, next_allowed_at)
    }
    void reloadGroupTexts()
    const item = answer.bulk_text
    onCreated(item)
    const deadline = sendAt === null ? undoDeadline(item, answer.undo_until, pressedAt) : null
    if (deadline) moveTo({ phase: 'undo', item, deadline, reopen })
    else handOn(item)
  }

  function send(request: GroupSendRequest): void {
    if (state.phase !== 'composing') return
    // Checked at the press, since a time that was fine when it was picked may have come too close
    // by now.
    if (request.sendAt !== null && sendLaterError(request.sendAt, Date.now()) === 'too-soon')
      return fail(COPY.timePassed)
    setState({ phase: 'sending' })
    // The service answers for every failure of the request, so a rejected call has sent nothing.
    create(request).catch(() => fail(COPY.unreachable))
  }

  async function check(): Promise<void> {
    if (state.phase !== 'unknown' || state.busy) return
    setState({ ...state, busy: true })
    const list = await window.kivo.bulkTexts.list().catch(() => null)
    // The captured state is from before busy was set, so this also lets the person check again.
    if (!list?.available) return moveTo({ ...state, error: COPY.checkFailed })
    const found = findCreated(list.items, state.lookFor)
    // The text exists, so the days stay closed. No undo is offered on this path.
    if (found) {
      onCreated(found)
      return handOn(found)
    }
    await takeBack(state.reopen)
    moveTo({ phase: 'composing', note: COPY.notThere })
  }

  async function undo(): Promise<void> {
    if (state.phase !== 'undo' || state.busy) return
    setState({ ...state, busy: true })
    const answer = await window.kivo.bulkTexts.cancel(state.item.id).catch(() => null)
    void reloadGroupTexts()
    if (!answer?.ok) {
      const error = !answer
        ? COPY.undoUnreachable
        : answer.code === 'UNKNOWN'
          ? answer.error
          : `Couldn’t undo: ${answer.error}`
      // Drops busy, which starts the timer again with the old deadline. If that has passed
      // meanwhile, endUndo runs at once and shows the error as a toast.
      return moveTo({ ...state, error })
    }
    // A cancel can succeed after sending has begun. Then the item is handed on like a sent one and
    // the days stay closed.
    if (!hasStarted(answer.bulk_text)) {
      await takeBack(state.reopen)
      return moveTo({ phase: 'composing', note: COPY.undone })
    }
    toast.warning(COPY.undoneLate)
    handOn(answer.bulk_text)
  }

  const endUndo = useEffectEvent(() => {
    if (state.phase !== 'undo') return
    // The footer, which shows it, goes away now.
    if (state.error) toast.error(state.error)
    onSent(state.item)
  })
  // Null while an undo is under way, so the timer can't end the window before the server has
  // answered.
  const deadline = state.phase === 'undo' && !state.busy ? state.deadline : null
  useEffect(() => {
    if (deadline === null) return
    const timer = setTimeout(endUndo, deadline - Date.now())
    return () => clearTimeout(timer)
  }, [deadline])

  // Clears a note and nextAllowedAt as well. Other phases are left alone, or a pending undo or
  // check would be lost.
  const clearError = () => setState((current) => (current.phase === 'composing' ? { phase: 'composing' } : current))
  return { state, send, check, undo, clearError }
}
