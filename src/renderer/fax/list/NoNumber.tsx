/*
 * Fills the page when there is no fax to list, in one of two forms. If a number is already being
 * moved, it says how far the move has come and links to it in Lines. Otherwise it offers two ways
 * to get a number, beside a preview with sample rows. It saves nothing itself: each button calls
 * onNavigate with an address under "/lines", whose query says what to open.
 */
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'

import './noNumber.css'
import { FaxChoice } from '#renderer/fax/numbers/FaxChoice.tsx'
import { moveDayOf, useFaxPorts } from '#renderer/fax/numbers/faxPorts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ArrowLeftRightIcon, FaxIcon, PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

/**
 * Made-up rows for the preview, which is hidden from screen readers and inert, so they can't be
 * focused or clicked. The time doubles as key and id, so each row needs a different one.
 */
const SAMPLES = [
  {
    time: '9:12',
    ampm: 'am',
    status: 'attention',
    title: 'Lakeside Family Medicine',
    subtitle: 'New · Referral · 4 pages',
  },
  { time: '8:02', ampm: 'am', kind: 'visit', title: 'Northfield Laboratory', subtitle: 'Lab results · Ana Ruiz' },
  { time: 'Yest.', kind: 'visit', title: 'Summit Plan prior authorization', subtitle: 'Prior auth · Ben Ito' },
] as const

/** In place of the list, while the practice has neither a fax number nor a fax. */
export function NoNumber({ admin, onNavigate }: { admin: boolean; onNavigate: (path: string) => void }) {
  // Takes the first move in the list and ignores further ones. While none is there, as with an
  // empty list, the choices below are shown.
  const [moving] = useFaxPorts(true).ports
  if (moving) {
    // A draft and a move that was sent back both wait for the practice, so they share the title
    // and the "Continue" button and differ in their text. Any other stage reads as under way and
    // names the move day.
    const unsent = moving.stage === 'draft'
    const sentBack = moving.stage === 'needs_corrections'
    const phone = formatPhone(moving.phone_number)
    return (
      <div className="kivo-no-number">
        <div className="kivo-no-number__main">
          <FaxIcon size={32} />
          <h2>{unsent || sentBack ? FAX_COPY.draftTitle : FAX_COPY.movingTitle}</h2>
          <p>
            <PhoneDigits>
              {unsent
                ? FAX_COPY.draftText(phone)
                : sentBack
                  ? FAX_COPY.sentBackText(phone)
                  : FAX_COPY.movingText(phone, moveDayOf(moving))}
            </PhoneDigits>
          </p>
          <ActionButton look="filled" onClick={() => onNavigate('/lines?fax=number')}>
            {unsent || sentBack ? FAX_COPY.draftOpen : FAX_COPY.movingOpen}
          </ActionButton>
        </div>
      </div>
    )
  }

  // Both choices stay visible to people who aren't admins, but disabled, and the small print then
  // tells them whom to ask.
  return (
    <div className="kivo-no-number">
      <div className="kivo-no-number__main">
        <FaxIcon size={32} />
        <h2>{FAX_COPY.noNumberTitle}</h2>
        <p>{FAX_COPY.noNumberText}</p>
        <FaxChoice
          icon={ArrowLeftRightIcon}
          title={FAX_COPY.bringTitle}
          text={FAX_COPY.bringText}
          disabled={!admin}
          onClick={() => onNavigate('/lines?fax=bring')}
        />
        <FaxChoice
          icon={PlusIcon}
          title={FAX_COPY.newTitle}
          text={FAX_COPY.newText}
          disabled={!admin}
          onClick={() => onNavigate('/lines?fax=get')}
        />
        <small>
          Your fax number shows in <LinkButton onClick={() => onNavigate('/lines')}>Lines</LinkButton>, next to your
          phone lines. {admin ? 'Only owners and admins can set it up.' : 'Ask an owner or admin to set it up.'}
        </small>
      </div>
      <aside className="kivo-no-number__preview" aria-label={FAX_COPY.previewLabel}>
        <SectionMarker variant="eyebrow">{FAX_COPY.previewLabel}</SectionMarker>
        <div aria-hidden inert>
          {SAMPLES.map((row) => (
            <SpineRow key={row.time} id={row.time} {...row} />
          ))}
        </div>
        <small>{FAX_COPY.previewText}</small>
      </aside>
    </div>
  )
}
