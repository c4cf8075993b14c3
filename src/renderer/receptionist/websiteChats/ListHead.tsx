import { useTransition } from 'react'

import './chatbotPage.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { RefreshIcon } from '#ui/icons/icons.ts'

/** A heading with a button that reads its list again. */
export function ListHead({ title, onRefresh }: { title: string; onRefresh: () => Promise<void> }) {
  const [busy, refresh] = useTransition()
  return (
    <div className="kivo-chatbot-page__list-head">
      <h2>{title}</h2>
      <ActionButton
        look="icon"
        aria-label={`Refresh ${title.toLowerCase()}`}
        busy={busy}
        onClick={() => refresh(onRefresh)}
      >
        <RefreshIcon size={16} animated={busy} />
      </ActionButton>
    </div>
  )
}
