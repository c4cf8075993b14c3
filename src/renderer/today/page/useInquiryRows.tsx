import { useInquiries } from '#renderer/today/useInquiries.ts'
import { plural } from '#shared/words.ts'
import { FileIcon, MessageGlobeIcon } from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

import type { RowContext } from './useRowNames.ts'

export function useInquiryRows({ onNavigate }: RowContext) {
  const { forms, visitors, loading } = useInquiries()
  const found = [
    forms > 0 && { path: '/forms/inbox', icon: FileIcon, title: plural(forms, 'new form'), detail: 'In your Inbox' },
    visitors > 0 && {
      path: '/website-chat',
      icon: MessageGlobeIcon,
      title: plural(visitors, 'website visitor'),
      detail: 'Left a number or an email in your website chat',
    },
  ]
  const rows = found
    .filter((row) => row !== false)
    .map(({ path, icon, title, detail }) => {
      const open = () => onNavigate(path)
      return (
        <SpineRow
          key={path}
          id={path}
          status="attention"
          icon={icon}
          title={title}
          subtitle={detail}
          onOpen={open}
          action={<SpineAction onClick={open}>Open</SpineAction>}
        />
      )
    })
  return { rows, loading }
}
