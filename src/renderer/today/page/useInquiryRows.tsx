import { useInquiries } from '#renderer/today/useInquiries.ts'
import { plural } from '#shared/values/words.ts'
import { FileIcon } from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

import type { RowContext } from './useRowNames.ts'

const INBOX = '/forms/inbox'

export function useInquiryRows({ onNavigate }: RowContext) {
  const { forms, loading } = useInquiries()
  const open = () => onNavigate(INBOX)
  const row = forms > 0 && (
    <SpineRow
      key={INBOX}
      id={INBOX}
      status="attention"
      icon={FileIcon}
      title={plural(forms, 'new form')}
      subtitle="In your Inbox"
      onOpen={open}
      action={<SpineAction onClick={open}>Open</SpineAction>}
    />
  )
  return { rows: row ? [row] : [], loading }
}
