/*
 * Shows one checklist item as a help panel next to the form field it belongs to, with its text,
 * pictures and link. HowToLink is the trigger and HowToFind the panel; neither keeps open or
 * closed state, so the parent has to hold it and react to onClick and onClose.
 */
import './howToFind.css'
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { ExternalLinkIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { companyOf } from './guideFor.ts'
import type { GuideItem, PortingGuide } from './guideParts.ts'
import { ShotThumb } from './shots/ShotThumb.tsx'
import { RECREATED } from './shots/ShotViewer.tsx'

/** Beside the label of a field that the guide has an item for. */
export const HowToLink = ({ onClick }: { onClick: () => void }) => (
  <LinkButton onClick={onClick}>How to find this</LinkButton>
)

export interface HowToFindProps {
  guide: PortingGuide
  item: GuideItem
  /** The item's place in the checklist, from 0. */
  index: number
  onClose: () => void
}

export function HowToFind({ guide, item, index, onClose }: HowToFindProps) {
  const openLink = useOpenLink()
  // The panel text falls back to body when an item has none. The Google Voice voicemail PIN item
  // sets its own, because “type it here” makes sense beside the field but not in the checklist.
  const { title, body, panel = body, link, shots } = item
  // An empty company name is filtered out before joining, which gives “From your checklist”
  // without a double space.
  const checklist = ['From your', companyOf(guide), 'checklist'].filter(Boolean).join(' ')
  // The index counts from 0, so index 1 in a guide of 4 items reads “2 of 4”.
  return (
    <section className="kivo-how-to-find" aria-label={`How to find this: ${title}`}>
      <p className="kivo-text-caption">{`${checklist} · ${index + 1} of ${guide.items.length}`}</p>
      <h3>{title}</h3>
      <p>{panel}</p>
      {shots && (
        <>
          <ShotThumb item={item} large />
          <p className="kivo-text-caption">{RECREATED}</p>
        </>
      )}
      <div className="kivo-how-to-find__actions">
        <span>
          {link && (
            <LinkButton icon={<ExternalLinkIcon size={14} />} onClick={() => openLink(link.url)}>
              Open {link.label}
            </LinkButton>
          )}
        </span>
        <LinkButton onClick={onClose}>Close</LinkButton>
      </div>
    </section>
  )
}
