/*
 * Renders a chat message with its links, emphasis, line breaks and lists. `chatTokens` splits the
 * text into tokens, and `Token` and `Inline` call each other to draw nested ones, such as a link
 * inside bold text.
 */
import './chatText.css'
import { Fragment, useMemo } from 'react'

import { MessageLink } from '#ui/chat/LinkText.tsx'

import { chatTokens, type ChatToken, type InlineToken } from './chatTokens.ts'

/**
 * The index will do as a key: tokens have no id, and these components hold no state.
 */
const Inline = ({ tokens }: { tokens: readonly InlineToken[] }) =>
  tokens.map((token, index) => <Token key={index} token={token} />)

function Token({ token }: { token: ChatToken }) {
  switch (token.kind) {
    case 'text':
      // Returned as a plain string, so React shows any HTML in it as characters.
      return token.text
    case 'link':
      return (
        <MessageLink href={token.url} rel="noopener noreferrer">
          {token.text}
        </MessageLink>
      )
    case 'strong':
      return (
        <strong>
          <Inline tokens={token.children} />
        </strong>
      )
    case 'em':
      return (
        <em>
          <Inline tokens={token.children} />
        </em>
      )
    case 'lineBreak':
      return <br />
    case 'list':
      return (
        <ul className="kivo-chat-text__list">
          {token.items.map((item, index) => (
            <li key={index}>
              <Inline tokens={item} />
            </li>
          ))}
        </ul>
      )
  }
}

/** A message as a visitor or the assistant wrote it. */
export function ChatText({ text }: { text: string }) {
  // Splits the text again only when it changes, not on every render.
  const tokens = useMemo(() => chatTokens(text), [text])
  return (
    <div className="kivo-chat-text" dir="auto">
      {tokens.map((token, index) => (
        <Fragment key={index}>
          <Token token={token} />
        </Fragment>
      ))}
    </div>
  )
}
