/*
 * Turns the form notices of useInquiries into rows that all open the forms inbox, from the row or
 * from its button.
 */
import { useInquiries } from '#renderer/today/useInquiries.ts'
import { FileIcon } from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

import type { RowContext } from './useRowNames.ts'

export function useInquiryRows({ onNavigate }: RowContext) {
  const { forms, loading } = useInquiries()
  const open = () => onNavigate('/forms/inbox')
  // The text serves as key, id and title, so no two notices may read the same.
  const rows = forms.map((title) => (
    <SpineRow
      key={title}
      id={title}
      status="attention"
      icon={FileIcon}
      title={title}
      subtitle="In your Inbox"
      onOpen={open}
      action={<SpineAction onClick={open}>Open</SpineAction>}
    />
  ))
  return { rows, loading }
}
