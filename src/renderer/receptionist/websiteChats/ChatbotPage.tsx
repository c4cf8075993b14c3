/*
 * Shows the practice's website chats in two tabs, conversations and contact submissions. The page
 * holds the open tab and the selected session, so that "Read the chat" on a contact can switch to
 * that conversation. It also takes the chat's theme colour from its configuration and passes it to
 * the styles as CSS variables.
 */
import './chatbotPage.css'
import { useState, type CSSProperties } from 'react'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { useWaitingVisitors, useWebContacts, useWebSessions } from '#renderer/messages/website/useWebChats.ts'
import { themeColorOf } from '#renderer/receptionist/chat/chatLook.ts'
import { readableWithWhite } from '#shared/practice/brand.ts'
import { Banner } from '#ui/Banner.tsx'
import { TabBar } from '#ui/TabBar.tsx'

import { ChatContacts } from './ChatContacts.tsx'
import { Conversations } from './Conversations.tsx'
import { RefreshButton } from './RefreshButton.tsx'

type Tab = 'conversations' | 'contacts'

/** What happened in the chat on the practice's website. Nobody answers from here. */
export function ChatbotPage({ lines, onNavigate }: PageProps<'ChatbotPage'>) {
  const sessions = useWebSessions()
  const contacts = useWebContacts()
  const waiting = useWaitingVisitors().visitors.length
  // Used for the first render only: visitors who turn up in the waiting list later raise the count
  // on the tab but don't switch to it.
  const [tab, setTab] = useState<Tab>(waiting > 0 ? 'contacts' : 'conversations')
  // Kept here rather than in `Conversations`, which is unmounted while the contacts are shown, so
  // the selection survives a change of tab.
  const [selected, setSelected] = useState<string | null>(null)
  const { data: config } = useLoad({
    key: ['receptionist', 'chatLook'],
    load: () => window.kivo.chatbot.getConfig(),
  })
  // Both are needed: the conversation is selected, and the tab that can show it is opened.
  const read = (sessionId: string) => {
    setSelected(sessionId)
    setTab('conversations')
  }
  // Until the configuration has loaded, or if it can't be, the colour is whatever `themeColorOf`
  // gives for an empty one.
  const color = themeColorOf(config ?? {})
  // Text on the theme colour is white where that is readable, otherwise nearly black. The cast is
  // needed because `CSSProperties` doesn't know custom property names.
  const look = {
    '--kivo-chatbot-theme': color,
    '--kivo-chatbot-on-theme': readableWithWhite(color) ? '#ffffff' : '#1d1d1f',
  } as CSSProperties

  // The refresh button is keyed by tab, so each tab gets a fresh one and no state carries over
  // from refreshing the other list.
  return (
    <div className="kivo-chatbot-page" style={look}>
      <header className="kivo-chatbot-page__head">
        <div className="kivo-flow-row">
          <h1>Website chat</h1>
          <RefreshButton key={tab} what={tab} onRefresh={(tab === 'contacts' ? contacts : sessions).reload} />
        </div>
        {kivoConfig.practiceScope && (
          <Banner tone="info" action="Open" onAction={() => onNavigate('/settings?tab=websites')}>
            Website chat settings are in Settings › Websites and chat.
          </Banner>
        )}
        <TabBar<Tab>
          aria-label="Website chat"
          items={[
            { value: 'conversations', label: 'Conversations' },
            { value: 'contacts', label: 'Contacts', count: waiting },
          ]}
          value={tab}
          onChange={setTab}
        />
      </header>
      <div className="kivo-chatbot-page__body">
        {tab === 'conversations' ? (
          <Conversations selected={selected} onSelect={setSelected} />
        ) : (
          <ChatContacts lines={lines} onRead={read} />
        )}
      </div>
    </div>
  )
}
