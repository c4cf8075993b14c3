/*
 * Fills a whole key screen with one fault of this computer, worded from the same table as the
 * banner. The big button runs the action that the fault's copy names, or tries the start again if
 * it names none. The caller picks the fault and supplies both the retry and the sign-out.
 */
import { KeyScreen } from '#renderer/frame/unlock/KeyScreen.tsx'
import type { ComputerTrouble } from '#shared/account/computerTrouble.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { AlertTriangleIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { TROUBLE_COPY } from './troubleCopy.ts'
import type { ComputerTroubles } from './useComputerTroubles.ts'

interface TroubleScreenProps extends Omit<ComputerTroubles, 'troubles'> {
  trouble: ComputerTrouble
  onRetry: () => void
  onLogout: () => void
}

/** Shown instead of blaming the service when the start fails and this computer is at fault. */
export function TroubleScreen({ trouble, act, busy, onRetry, onLogout }: TroubleScreenProps) {
  // For key_missing the action is signOut, so the extra link is left out and the big button does
  // it. For clock_wrong there is no action, so the person gets Retry and the link.
  const { title, text, action } = TROUBLE_COPY[trouble]
  return (
    <KeyScreen
      picture={<AlertTriangleIcon size={32} />}
      title={title}
      links={action?.does !== 'signOut' && <LinkButton onClick={onLogout}>Sign out</LinkButton>}
    >
      <p role="alert">{text}</p>
      <ActionButton look="filled" large aria-busy={busy} onClick={() => (action ? act(action.does) : onRetry())}>
        {action?.label ?? 'Retry'}
      </ActionButton>
    </KeyScreen>
  )
}
