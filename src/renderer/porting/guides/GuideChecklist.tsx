/*
 * Lays out a porting guide as a numbered checklist, with an optional call script and a closing
 * note about keeping the old service. GuideChecklist unpacks the guide and hands each part to a
 * small component below it. The guide itself is read and never changed here; the one piece of
 * state is whether the script was copied. GuideSubtitle is exported separately, so a parent can
 * place it away from the list, and it reports changes of company or variant through callbacks.
 */
import { useState } from 'react'

import './guideChecklist.css'
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ArrowRightIcon, ExternalLinkIcon, PhoneIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { GuideItem, KeepNote, PortingGuide } from './guideParts.ts'
import { ShotThumb } from './shots/ShotThumb.tsx'
import type { SourceVariant } from './sources.ts'

export interface GuideSubtitleProps {
  guide: PortingGuide
  /** Back to the picker. */
  onChange: () => void
  /**
   * Receives the variant named in the guide's switchVariant. For the AT&T landline guide that is
   * 'mobile', and the mobile guide sends back 'landline'.
   */
  onVariant: (variant: SourceVariant) => void
}

/**
 * The switch button needs a guide that names another variant; without switchVariant, Change is the
 * one way out.
 */
export const GuideSubtitle = ({ guide: { subtitle, switchVariant }, onChange, onVariant }: GuideSubtitleProps) => (
  <p className="kivo-guide-checklist__subtitle">
    {subtitle}
    <LinkButton onClick={onChange}>Change</LinkButton>
    {switchVariant && (
      <button
        type="button"
        className="kivo-text-quiet kivo-guide-checklist__switch"
        onClick={() => onVariant(switchVariant.to)}
      >
        Not right? {switchVariant.label}
      </button>
    )}
  </p>
)

export interface GuideChecklistProps {
  guide: PortingGuide
  /** For the narrow drawer. */
  compact?: boolean
}

/** What to get from the company that has the number, and where each answer goes. */
export function GuideChecklist({ guide: { items, honest, script, keep }, compact = false }: GuideChecklistProps) {
  return (
    <div className="kivo-guide-checklist" data-compact={compact}>
      {honest && <p>{honest}</p>}
      <ol className="kivo-guide-checklist__items">
        {items.map((item) => (
          <ChecklistItem key={item.id} item={item} />
        ))}
      </ol>
      {script && <CallScript script={script} />}
      <KeepService keep={keep} />
    </div>
  )
}

/**
 * The link button's accessible label adds that the page opens in the browser, which the visible
 * text leaves out. ShotThumb gets the whole item whether or not it has shots, so that component
 * decides what to draw.
 */
function ChecklistItem({ item }: { item: GuideItem }) {
  const openLink = useOpenLink()
  const { title, body, goesIn, link } = item
  return (
    <li>
      <div className="kivo-guide-checklist__words">
        <h3>{title}</h3>
        <p>{body}</p>
        <p className="kivo-text-quiet kivo-guide-checklist__goes">
          <ArrowRightIcon size={14} />
          <span>
            Goes in: <strong>{goesIn}</strong>
          </span>
        </p>
        {link && (
          <LinkButton
            icon={<ExternalLinkIcon size={14} />}
            label={`${link.label} (opens in your browser)`}
            onClick={() => openLink(link.url)}
          >
            {link.label}
          </LinkButton>
        )}
      </div>
      <ShotThumb item={item} />
    </li>
  )
}

/**
 * The script is shown with its quotation marks but copied without them.
 */
function CallScript({ script }: { script: string }) {
  // Turns true after a successful copy and stays so until the component unmounts, since nothing
  // here sets it back.
  const [copied, setCopied] = useState(false)
  // The pattern removes one “ at the very start and one ” at the very end, so “Hello” is copied as
  // Hello and quotes inside the text survive. A rejected copy is swallowed, which leaves the
  // button reading Copy and raises no unhandled rejection.
  const copy = () =>
    window.kivo.system.copyToClipboard(script.replace(/^“|”$/g, '')).then(
      () => setCopied(true),
      () => {},
    )
  return (
    <section className="kivo-guide-checklist__script" aria-label="What to say when you call">
      <header>
        <h3>What to say when you call</h3>
        <ActionButton look="quiet" aria-live="polite" onClick={() => void copy()}>
          {copied ? 'Copied' : 'Copy'}
        </ActionButton>
      </header>
      <p>{script}</p>
    </section>
  )
}

const KeepService = ({ keep: { main, sub } }: { keep: KeepNote }) => (
  <div className="kivo-guide-checklist__keep" role="note">
    <PhoneIcon size={18} />
    <div>
      <p>{main}</p>
      <p>{sub}</p>
    </div>
  </div>
)
