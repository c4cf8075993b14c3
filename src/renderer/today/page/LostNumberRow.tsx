/*
 * Shows a lost number as an attention row whose click and button both open its path. Checking it
 * off calls its own onSeen, and it carries no time.
 */
import type { LostNumber } from '#renderer/today/useLostNumbers.ts'
import { SirenIcon } from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

import type { RowContext } from './useRowNames.ts'

export function LostNumberRow({ lost, context }: { lost: LostNumber; context: RowContext }) {
  const open = () => context.onNavigate(lost.path)
  return (
    <SpineRow
      id={`lost:${lost.id}`}
      status="attention"
      icon={SirenIcon}
      title={lost.title}
      subtitle={lost.detail}
      onOpen={open}
      onDone={lost.onSeen}
      action={<SpineAction onClick={open}>Open</SpineAction>}
    />
  )
}
