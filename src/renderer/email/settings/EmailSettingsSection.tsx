/*
 * Loads the e-mail settings and the answers that depend on them, has emailPage turn them into a
 * page and draws that with EmailSettingsView. Clicks come back as actions through act, which
 * retries, navigates or opens a window. Closing a window reloads the e-mail queries, so the page
 * follows what was changed there. Three situations open a window without a click, each at most
 * once while the section stays mounted.
 */
import { useState } from 'react'

import { queryClient, reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { savedSetup } from '#renderer/email/setup/savedSetup.ts'
import { SendStepsDialog } from '#renderer/email/setup/SendStepsDialog.tsx'
import { EMAIL_KEY } from '#renderer/email/setup/setupApi.ts'
import { ownDomainOf, type SetupRequest } from '#renderer/email/setup/setupReducer.ts'
import { SetupWizard } from '#renderer/email/setup/SetupWizard.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import type { EmailSettings, EmailSettingsAnswer } from '#shared/email/emailSettings.ts'

import { emailPage, type EmailPageAction } from './emailPage.ts'
import { EmailSettingsView } from './EmailSettingsView.tsx'

type Opened =
  | { window: 'setup'; request: SetupRequest | null }
  | { window: 'terms' }
  | { window: 'steps'; domainId: string | null }

/**
 * These three are constants because the list of offered windows compares by identity. An object
 * made anew in each render would never be found there, and its window would open again after every
 * close.
 */
const SETUP: Opened = { window: 'setup', request: null }
const TERMS: Opened = { window: 'terms' }
const FINISH: Opened = { window: 'setup', request: { step: 'continue' } }

/** DNS settings may take hours to be found, when the window has long been closed. The chosen address is still to be made. */
function connectedMeanwhile(practiceId: string | null, { domain }: EmailSettings): boolean {
  // Storage is read only once the domain is connected. A run saved at step 3 for willow.example
  // counts when willow.example is the connected domain; one still at step 1 doesn't.
  const run = practiceId && domain?.status === 'connected' ? savedSetup.read(practiceId) : null
  return run !== null && run.step > 1 && ownDomainOf(run) === domain?.name
}

/** The domain alone sends nothing: its address may have been chosen on a computer that wasn't opened since. */
async function hasAddressOn(domain: string | undefined): Promise<boolean | undefined> {
  const answer = await window.kivo.emailSenders.list()
  // Undefined is kept apart from false: a list that couldn't be read must not make the page say
  // that there is no address.
  return answer.state === 'ok'
    ? answer.senders.some((one) => one.kind === 'practice' && one.domain === domain)
    : undefined
}

const unread = () => ({ state: 'error', code: 'failed' }) as const

/** While the service can't be reached, the last good answer stays on screen. */
async function readSettings(key: readonly unknown[]): Promise<EmailSettingsAnswer> {
  const answer = await window.kivo.emailSettings.get().catch(unread)
  // Looked up after the call, so this is the newest answer in the cache. Only offline and error
  // give way to it; an answer such as "off" does replace what was shown.
  const before = queryClient.getQueryData<EmailSettingsAnswer>(key)
  const isUnread = answer.state === 'offline' || answer.state === 'error'
  return isUnread && before?.state === 'ok' ? before : answer
}

/** Settings › Email: where e-mails come from, and the way into the set-up. */
export function EmailSettingsSection({ session, focusWord, onOpenSection, onNavigate }: SectionProps) {
  // Part of the key, so a retry starts a fresh cache entry instead of waiting on the old one.
  const [attempt, setAttempt] = useState(0)
  const key = [...EMAIL_KEY, 'settings', attempt] as const
  const settings = useLoad({ key, load: () => readSettings(key), live: {} })
  const read = settings.data?.state === 'ok' ? settings.data : null
  const full = read?.access === 'full'
  const setUp = !!read && read.settings.status !== 'not_set_up'
  // Asked only where the month can be shown: with full access, once e-mail is set up.
  const usage = useLoad({
    key: [...EMAIL_KEY, 'usage'],
    load: () => window.kivo.emailSettings.usage().catch(unread),
    enabled: full && setUp,
  })
  // Needed for one sentence, which tells a member who can turn e-mail on. A failed call gives an
  // empty list, and the sentence then does without a name.
  const members = useLoad({
    key: [...EMAIL_KEY, 'members'],
    load: () => window.kivo.team.members().catch(() => []),
    enabled: !!read && !full && !setUp,
  })
  // Undefined until the domain is connected, which also keeps the address query switched off.
  const domain = read?.settings.domain?.status === 'connected' ? read.settings.domain.name : undefined
  const ownAddress = useLoad({
    key: [...EMAIL_KEY, 'ownAddress', domain],
    load: () => hasAddressOn(domain),
    enabled: domain !== undefined,
  })
  const owner = members.data?.find(({ role }) => role === 'owner')

  const [opened, setOpened] = useState<Opened | null>(null)
  // Each opens by itself once.
  const [offered, setOffered] = useState<readonly Opened[]>([])
  // The first match wins. One that was offered is skipped, so a later one can still have its turn
  // after the first is closed.
  const due = [
    focusWord === 'email_setup' && read && !setUp && SETUP,
    setUp && read.settings.terms_current === false && TERMS,
    setUp && connectedMeanwhile(session.practice_id, read.settings) && FINISH,
  ].find((one) => one && !offered.includes(one))
  // Setting state during render makes React render again straight away. Both calls are needed: the
  // first stops this condition while the window is open, the second after it is closed.
  if (full && !opened && due) {
    setOpened(due)
    setOffered([...offered, due])
  }

  function act(action: EmailPageAction) {
    if (action.kind === 'retry') setAttempt(attempt + 1)
    else if (action.kind === 'section') onOpenSection(action.section)
    else if (action.kind === 'path') onNavigate(action.path)
    else if (action.kind === 'setup') setOpened(SETUP)
    else if (action.kind === 'wizard') setOpened({ window: 'setup', request: action.request })
    else setOpened({ window: 'steps', domainId: action.domainId })
  }

  function close() {
    setOpened(null)
    // Also a set-up that was left half-way may have made the address.
    void reloadQueries(EMAIL_KEY)
  }

  // An empty name falls through to the e-mail address, and an empty address to null, for which the
  // copy has its own words.
  const page = emailPage({
    settings: settings.data,
    usage: usage.data,
    owner: owner?.name || owner?.email || null,
    ownAddress: ownAddress.data,
  })
  return (
    <>
      <EmailSettingsView page={page} onAction={act} />
      {opened?.window === 'steps' && (
        <SendStepsDialog domainId={opened.domainId} api={window.kivo.emailDomains} onClose={close} />
      )}
      {opened && opened.window !== 'steps' && (
        <SetupWizard
          practiceId={session.practice_id}
          request={opened.window === 'setup' ? opened.request : null}
          termsOnly={opened.window === 'terms'}
          onClose={close}
          onDone={close}
        />
      )}
    </>
  )
}
