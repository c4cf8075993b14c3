/*
 * Shows the banner of a crisis call and, once it is handled, the note about that with a way to
 * undo it.
 */
import { HandledNote } from '#renderer/calls/crisis/HandledNote.tsx'
import { useCrisisHandled, type CrisisCall } from '#renderer/calls/crisis/useCrisisHandled.ts'
import { isOpenCrisis, type CallItem } from '#renderer/calls/model/callItems.ts'
import { crisisBanner } from '#renderer/calls/model/crisisLabels.ts'
import { cx } from '#ui/cx.ts'
import { kivoWords } from '#ui/spine/spineText.ts'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

export function CrisisBlock({ item, crisis, now }: { item: CallItem; crisis: CrisisCall; now: number }) {
  // The note depends on handled alone, while the urgent dot and frame follow isOpenCrisis.
  const { call, handled, mine } = item
  // Offered only if the call is the viewer's own; others get the note without an undo.
  const { undo } = useCrisisHandled()
  const isOpen = isOpenCrisis(item)
  return (
    <section
      className={cx('kivo-call-detail__block', isOpen && 'kivo-status-hang')}
      aria-label={handled ? 'Crisis handled' : 'Possible crisis'}
    >
      {isOpen && <StatusDot tone="urgent" label="Possible crisis" />}
      <p className="kivo-text-heading">{kivoWords(crisisBanner(call))}</p>
      {handled && <HandledNote {...handled} now={now} onUndo={mine ? () => undo(crisis) : undefined} />}
    </section>
  )
}
