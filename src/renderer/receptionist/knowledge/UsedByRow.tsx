/*
 * Names what uses the practice's facts, each as a link: website chat opens through onOpenChat, and
 * a line through onNavigate to its AI page. useUsedBy supplies the list along with its loading and
 * failed states.
 */
import './usedByRow.css'
import { LinkButton } from '#ui/LinkButton.tsx'

import { useUsedBy } from './usedBy.ts'

interface UsedByRowProps {
  onNavigate: (path: string) => void
  onOpenChat: () => void
}

export function UsedByRow({ onNavigate, onOpenChat }: UsedByRowProps) {
  const users = useUsedBy()
  // An empty list says "Nothing yet", but data that is still undefined doesn't, so the two aren't
  // confused while loading.
  return (
    <div className="kivo-text-quiet kivo-used-by-row" aria-live="polite">
      <span>Used by</span>
      {users.loading && 'Loading…'}
      {users.failed && (
        <>
          Couldn’t load. <LinkButton onClick={() => void users.reload()}>Try again</LinkButton>
        </>
      )}
      {users.data?.length === 0 && 'Nothing yet. Turn on the AI receptionist on a line, or website chat.'}
      {users.data?.map((user) =>
        user.kind === 'chat' ? (
          <LinkButton key="chat" onClick={onOpenChat}>
            {user.name}
          </LinkButton>
        ) : (
          <LinkButton key={user.id} onClick={() => onNavigate(`/lines/${encodeURIComponent(user.id)}/ai`)}>
            {user.name}
          </LinkButton>
        ),
      )}
    </div>
  )
}
