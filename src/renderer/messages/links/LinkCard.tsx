/*
 * Shows the first link of a message either as a one-line host name or as a full preview card. The
 * link rules pick the mode first; only links that may be fetched reach the component that reads
 * the practice's switch and loads the preview. Until a card has arrived, and whenever none does,
 * the plain line stands in, so the link itself is always there to open.
 */
import './linkCard.css'
import { useMemo, useState, type ReactNode } from 'react'

import { firstLink } from '#shared/messages/messageLinks.ts'
import { shownHost } from '#shared/values/links.ts'
import { MessageLink } from '#ui/chat/LinkText.tsx'
import { LinkIcon } from '#ui/icons/icons.ts'

import { lineWhy, previewMode, type LinkPlace, type PreviewMode } from './linkRules.ts'
import { useLinkPreview, usePracticeAllows, type LaidOutCard } from './useLinkPreview.ts'

/** The preview of a message's first link; nothing for a message without one. */
export function LinkCard({ text, place }: { text: string; place: LinkPlace }) {
  const url = useMemo(() => firstLink(text), [text])
  if (!url) return null
  const mode = previewMode(url, place)
  const why = lineWhy(url, mode, place.where)
  if (mode === 'line') return <LinkLineView url={url} why={why} />
  // The key remounts the component when the link or its mode changes, so a tap that allowed one
  // link to be fetched doesn't carry over to the next.
  return <RuledLinkCard key={`${mode} ${url}`} url={url} mode={mode} why={why} />
}

function RuledLinkCard({ url, mode, why }: { url: string; mode: PreviewMode; why: string | null }) {
  const [tapped, setTapped] = useState(false)
  const allowed = usePracticeAllows()
  // While the switch is still being read, allowed is undefined and nothing is fetched. A tap made
  // in that time is kept, and the fetch starts once the answer is true.
  const wanted = allowed === true && (mode === 'auto' || tapped)
  const { data: card, failed } = useLinkPreview(url, wanted)
  if (wanted && card) return <LinkCardView card={card} opens={url} />
  // An automatic preview that is loading or has failed stays a quiet line, since nobody asked for
  // it. With the switch off, the button would lead nowhere.
  if (mode === 'auto' || allowed === false) return <LinkLineView url={url} why={why} />
  return (
    <LinkLineView url={url} why={why}>
      {tapped ? (
        <span role="status">{card === null || failed ? 'No preview for this link' : 'Loading preview…'}</span>
      ) : (
        <button
          type="button"
          className="kivo-link-card__show"
          aria-label={`Show preview for ${shownHost(url)}`}
          onClick={() => setTapped(true)}
        >
          Show preview
        </button>
      )}
    </LinkLineView>
  )
}

function LinkLineView({ url, why, children }: { url: string; why: string | null; children?: ReactNode }) {
  return (
    <div className="kivo-text-caption kivo-link-card__line">
      <MessageLink href={url} className="kivo-link-card__host">
        <LinkIcon size={12} />
        <span>{shownHost(url)}</span>
      </MessageLink>
      {why && <span>{why}</span>}
      {children}
    </div>
  )
}

function LinkCardView({ card, opens }: { card: LaidOutCard; opens: string }) {
  // The layout was measured before the card got here. A 1200 × 630 picture becomes a banner of
  // ratio 1.905 with cover; a 3000 × 1000 one is held to 2.4 and uses contain. With kind "none",
  // as for a picture that failed to load, only the words show.
  const { url, host, via, title, description, image, layout } = card
  return (
    <MessageLink href={url} opens={opens} className="kivo-link-card">
      {image && layout.kind === 'banner' && (
        <img
          className="kivo-link-card__banner"
          src={image}
          alt=""
          style={{ aspectRatio: layout.ratio, objectFit: layout.fit }}
        />
      )}
      <span className="kivo-link-card__body">
        <span className="kivo-link-card__words">
          <span className="kivo-link-card__host">
            <LinkIcon size={12} />
            <span>{via ? `${host} · via ${via}` : host}</span>
          </span>
          {title && <span className="kivo-link-card__title">{title}</span>}
          {description && <span className="kivo-link-card__description">{description}</span>}
        </span>
        {image && layout.kind === 'icon' && <img className="kivo-link-card__icon" src={image} alt="" />}
      </span>
    </MessageLink>
  )
}
