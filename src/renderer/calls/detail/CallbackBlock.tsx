/*
 * Shows the request for a call back that belongs to a call, and lets it be marked done. The
 * request is loaded by call id, and the section stays away until there is one. Marking it done
 * changes the loaded copy at once and then tells the pane, so the text switches without waiting
 * for a new read.
 */
import type { CallItem } from '#renderer/calls/model/callItems.ts'
import { callbackLabel } from '#renderer/calls/model/callLabels.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { openDialer } from '#renderer/frame/shell/navigation.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import { timeLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { cx } from '#ui/cx.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { DoneButton } from '#ui/spine/Done.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

/** What the caller asked of the AI receptionist. */
export function CallbackBlock({ item, onChanged }: { item: CallItem; onChanged: () => void }) {
  // item.callback is part of the key, so when it changes on the call the request is read again.
  const { data: request, set } = useLoad({
    key: ['calls', 'callback', item.call.id, item.callback],
    load: () => window.kivo.callbacks.forCall(item.call.id),
    keepPrevious: true,
  })
  // Takes the id as an argument because the request may not be loaded when the hook runs.
  const markDone = useAction((id: string) => window.kivo.callbacks.markDone(id), {
    check: ['calls'],
    failure: 'Couldn’t mark it done. Try again.',
    onDone() {
      // Nothing is set if no request is held. Otherwise done_at stops being null, which closes the
      // request on screen.
      set((shown) => shown && { ...shown, done_at: Date.now() })
      onChanged()
    },
  })
  if (!request) return null

  const { id, caller_phone: phone, caller_email, department, best_time, reason, created_at } = request
  // Decides the dot, the wording, the time of asking and whether the buttons are shown.
  const open = request.done_at === null
  // Set only if the caller left a number other than the one they called from; the same number
  // would just repeat the pane's title or sub-line.
  const other = phone && !samePhone(phone, item.phone) ? phone : null
  // An email back is assumed only with an address and no number. With both, or with neither, the
  // text comes from best_time.
  const wish = phone || !caller_email ? callbackLabel(best_time) : 'Wants an email back'
  const sub = dots(
    other && `At ${formatPhone(other)}`,
    caller_email,
    department,
    open && `Asked ${timeLabel(created_at)}`,
  )
  return (
    <section className={cx('kivo-call-detail__block', open && 'kivo-status-hang')} aria-label="Callback request">
      {open && <StatusDot tone="attention" label="Waiting for a call back" />}
      <h3 className="kivo-text-heading">Callback request</h3>
      <p>{open ? wish : 'Call back done'}</p>
      {sub && <p className="kivo-text-quiet kivo-call-detail__note">{sub}</p>}
      {reason && <p>“{reason}”</p>}
      {open && item.mine && (
        <p className="kivo-call-detail__links">
          {other && (
            <LinkButton onClick={() => openDialer(other, item.call.line_id)}>Call {formatPhone(other)}</LinkButton>
          )}
          <DoneButton busy={markDone.busy} onClick={() => markDone.run(id)} />
        </p>
      )}
    </section>
  )
}
