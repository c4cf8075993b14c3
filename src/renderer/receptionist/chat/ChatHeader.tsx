/*
 * Shows whether the website chat is on, switches it, and sums up the week. The two directions
 * differ: turning on runs the parent's `turnOn` action, turning off saves the setting directly,
 * and each has its own place for errors. The week's numbers are read only while the chat is on.
 * Without a website in the business details the chat can't be turned on, and a note about that
 * shows instead.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'
import { plural } from '#shared/values/words.ts'
import { BusySwitch } from '#ui/BusySwitch.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import { FieldError } from './ChatFields.tsx'
import { useChatSetup } from './chatSetup.ts'
import { chatsThisWeek } from './chatSummaries.ts'
import { HEAD } from './StartView.tsx'
import type { WebsiteChat } from './useWebsiteChat.ts'
import { hostOf } from './websiteHost.ts'
import { WebsiteMissing } from './WebsiteMissing.tsx'

async function readWeek() {
  // Both are asked for at once; if either fails, the whole read fails and the retry asks for both
  // again.
  const [chats, messages] = await Promise.all([window.kivo.chatbot.getSessions(), window.kivo.chatbot.getContacts()])
  // `isUnused` looks at all the sessions returned, not just this week's. If the only chat is a
  // month old, the week shows 0 chats, but the hint that nobody has used it stays away.
  return { chats: chatsThisWeek(chats), messages: chatsThisWeek(messages), isUnused: chats.length === 0 }
}

interface ChatHeaderProps {
  turnOn: WebsiteChat['turnOn']
  business: ReturnType<typeof useBusinessDetails>
  onOpenDetails: () => void
}

/** Whether the chat is on, and what it did this week. */
export function ChatHeader({ turnOn, business, onOpenDetails }: ChatHeaderProps) {
  const { config, save, readOnly } = useChatSetup()
  // A setting that is missing counts as off.
  const isOn = config.enabled === true
  const week = useLoad({ key: ['receptionist', 'chatWeek'], load: readWeek, enabled: isOn })
  // An address of only spaces becomes '' and counts as missing.
  const website = business.data?.website?.trim()
  const host = hostOf(website)

  // The switch needs a website only to go on; a chat that is on can be turned off without one. Its
  // loader stops as soon as the setup says on, even if `turnOn` is still busy. The note about a
  // missing website waits until the details have loaded, so it doesn't flash up first.
  return (
    <>
      <header className="kivo-website-chat__head">
        <div>
          <h2>{HEAD.title}</h2>
          <p className="kivo-website-chat__state" data-on={isOn}>
            {isOn ? (host ? `On for ${host}` : 'On') : 'Off. Visitors don’t see the chat.'}
            {isOn &&
              week.data &&
              ` · This week: ${plural(week.data.chats, 'chat')}, ${plural(week.data.messages, 'message')}`}
          </p>
        </div>
        <label className="kivo-flow-row">
          <span aria-hidden>{isOn ? 'On' : 'Off'}</span>
          <BusySwitch
            aria-label="Website chat on"
            checked={isOn}
            loading={turnOn.busy && !isOn}
            disabled={readOnly || (!isOn && !website)}
            onChange={(on) => (on ? turnOn.run() : void save({ enabled: false }))}
          />
        </label>
      </header>
      <FieldError keys={['enabled']} />
      <ErrorLine>{turnOn.error}</ErrorLine>
      {readOnly && <Hint>Only owners and admins can change website chat.</Hint>}
      {!readOnly && !business.loading && !website && (
        <p className="kivo-text-quiet">
          <WebsiteMissing business={business} onOpenDetails={onOpenDetails} />
        </p>
      )}
      {/* Nobody can tell whether the code was ever pasted; a chat proves it. */}
      {isOn && week.data?.isUnused && (
        <Hint>Nobody has used the chat yet. Visitors see it once its code is on your website: see Install.</Hint>
      )}
      {isOn && week.failed && <LoadError what="website chats" onRetry={week.reload} />}
    </>
  )
}
