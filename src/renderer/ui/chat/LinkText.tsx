import './messageLink.css'
import { useMemo, type ComponentProps, type MouseEvent } from 'react'

import { splitLinks } from '#shared/messages/messageLinks.ts'

/** A real message has a handful of links. Past this many, the rest stays plain, so a hostile one can't stall the page. */
const MOST_LINKS = 100

/** Opens the link in the default browser, under the main process's link policy. */
function openMessageLink(url: string): void {
  window.kivo.links.open(url).catch(() => {
    // The main process has logged why it refused.
  })
}

/** A link that never navigates the page. `opens` is for when the address to open isn't the one to show. */
export function MessageLink({ href, opens = href, ...anchor }: { href: string; opens?: string } & ComponentProps<'a'>) {
  function open(event: MouseEvent) {
    event.preventDefault()
    if (event.button <= 1) openMessageLink(opens)
  }
  return <a className="kivo-message-link" href={href} title={href} onClick={open} onAuxClick={open} {...anchor} />
}

export function LinkText({ text }: { text: string }) {
  const pieces = useMemo(() => splitLinks(text, MOST_LINKS), [text])
  return pieces.map((piece, index) =>
    piece.kind === 'text' ? (
      piece.text
    ) : (
      <MessageLink key={index} href={piece.url}>
        {piece.text}
      </MessageLink>
    ),
  )
}
