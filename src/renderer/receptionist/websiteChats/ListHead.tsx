import './chatbotPage.css'
import { useTransition } from 'react'

import { RefreshIcon } from '#ui/icons/icons.ts'

/** A heading with a button that reads its list again. */
export function ListHead({ title, onRefresh }: { title: string; onRefresh: () => Promise<void> }) {
  const [busy, refresh] = useTransition()
  return (
    <div className="kivo-chatbot-page__list-head">
      <h2>{title}</h2>
      <button
        type="button"
        className="kivo-btn-icon"
        aria-label={`Refresh ${title.toLowerCase()}`}
        aria-busy={busy}
        disabled={busy}
        onClick={() => refresh(onRefresh)}
      >
        <RefreshIcon size={16} animated={busy} />
      </button>
    </div>
  )
}
