/*
 * A try-out of the chat that follows the setup as it changes. Messages live only in this
 * component, and the reply under each is a fixed line, so nothing is sent. Suggestions show until
 * the person picks one, types, sends or hides them. Typed text and picked questions both go
 * through `send`.
 */
import './chatPreview.css'
import { useEffect, useRef, useState, type CSSProperties } from 'react'

import { SuggestionChips } from '#renderer/receptionist/knowledge/SuggestionChips.tsx'
import { readableWithWhite } from '#shared/practice/brand.ts'
import { MessageGlobeIcon } from '#ui/icons/icons.ts'

import { CHAT_NOTE, chatHeaderName, chatRoleLabel } from './chatHeader.ts'
import { avatarOf, positionOf, themeColorOf } from './chatLook.ts'
import { useChatSetup } from './chatSetup.ts'

interface ChatPreviewProps {
  practiceName: string
  poweredBy: boolean
  /** A photo on its way to the service. */
  photo: string | null
  suggestions: readonly string[]
}

/** The chat as visitors see it, to try out. Nothing typed here leaves the page. */
export function ChatPreview({ practiceName, poweredBy, photo, suggestions }: ChatPreviewProps) {
  const { config } = useChatSetup()
  const input = useRef<HTMLInputElement>(null)
  // Only the person's own messages. The fixed reply is drawn after each one and isn't stored.
  const [messages, setMessages] = useState<readonly string[]>([])
  const [typed, setTyped] = useState('')
  // Nothing here sets it back to true, so the suggestions stay away until the preview is mounted
  // again.
  const [isOffering, setOffering] = useState(true)
  const color = themeColorOf(config)
  const log = useRef<HTMLDivElement>(null)
  // Runs after the new message is on the page, so `scrollHeight` already includes it and the log
  // ends at the bottom.
  useEffect(() => {
    // Chromium returns a promise, which must not become the effect's clean-up.
    log.current?.scrollTo({ top: log.current.scrollHeight })
  }, [messages])

  // Blank text adds no message but still ends the suggestions.
  function send(text: string) {
    setOffering(false)
    if (text.trim()) setMessages((all) => [...all, text.trim()])
  }
  // The focus may sit on a button that goes away with the suggestions, so it moves to the input
  // instead of getting lost.
  function stopOffering() {
    setOffering(false)
    input.current?.focus()
  }

  // A photo on its way wins over the saved avatar. Each `Picture` has its address as key, because
  // its broken mark would otherwise carry over to the next picture. The logo shows only while the
  // bot has no name of its own.
  return (
    <section className="kivo-chat-preview" aria-label="Try it">
      <h3>Try it</h3>
      <p>A preview with your settings</p>
      <div
        className="kivo-chat-preview__stage"
        data-kivo-scheme="light"
        data-light-color={!readableWithWhite(color)}
        style={{ '--kivo-chat-color': color } as CSSProperties}
      >
        <div className="kivo-chat-preview__window">
          <div className="kivo-chat-preview__head">
            <Picture key={photo ?? avatarOf(config)} url={photo ?? avatarOf(config)} />
            <div>
              <strong>
                {chatHeaderName(config.bot_name, practiceName)}
                {!config.bot_name?.trim() && config.logo_url && <Picture key={config.logo_url} url={config.logo_url} />}
              </strong>
              <span>{chatRoleLabel(config.bot_role)}</span>
            </div>
          </div>
          <div ref={log} className="kivo-chat-preview__log" role="log" aria-label="Test conversation">
            {config.greeting && <p>{config.greeting}</p>}
            {messages.map((message, index) => (
              <div key={`${index} ${message}`}>
                <p data-own>{message}</p>
                <p>This is a preview. Real answers appear on your website.</p>
              </div>
            ))}
          </div>
          <SuggestionChips
            questions={suggestions}
            show={isOffering && messages.length === 0}
            onPick={(question) => {
              send(question)
              // Lets the person go on typing straight after picking a question.
              input.current?.focus()
            }}
            onHide={stopOffering}
          />
          <input
            ref={input}
            className="kivo-chat-preview__input"
            aria-label="Test message"
            placeholder="Type a test message…"
            value={typed}
            onChange={({ target }) => {
              setTyped(target.value)
              // The first character ends the suggestions, and emptying the field doesn't bring
              // them back.
              if (target.value) setOffering(false)
            }}
            onKeyDown={({ key, nativeEvent }) => {
              // While an input method is composing, for example Japanese, Enter confirms the word
              // and must not send it. Blank text is stopped here too, so the field keeps its
              // spaces instead of being cleared.
              if (key !== 'Enter' || nativeEvent.isComposing || !typed.trim()) return
              send(typed)
              setTyped('')
            }}
          />
          <small>{CHAT_NOTE}</small>
          {poweredBy && (
            <small className="kivo-chat-preview__powered">
              Powered by <strong>Kivo</strong>
            </small>
          )}
        </div>
        <span className="kivo-chat-preview__bubble" data-left={positionOf(config).value.endsWith('left')} aria-hidden>
          <MessageGlobeIcon size={24} />
        </span>
      </div>
    </section>
  )
}

/** Hidden when it doesn't load. */
function Picture({ url }: { url: string | undefined }) {
  // Isn't reset when `url` changes, so callers must give a new address a new key.
  const [isBroken, setBroken] = useState(false)
  // The image stays in the page when it fails and is only marked, which leaves the hiding to the
  // style sheet. The empty `alt` keeps it out of what screen readers say.
  return <img src={url} alt="" data-broken={isBroken} onError={() => setBroken(true)} />
}
