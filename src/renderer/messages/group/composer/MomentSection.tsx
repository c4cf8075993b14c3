/*
 * Asks what the text is about, as radio buttons made from MOMENTS while open and as the chosen
 * label with a link once closed. It holds no state: the view switches when the parent answers
 * onPick or onOpen with new props.
 */
import './groupComposer.css'
import { GroupSection } from '#renderer/messages/group/GroupPane.tsx'
import type { GroupMoment } from '#shared/messages/bulkTexts.ts'
import { momentInfo, MOMENTS } from '#shared/messages/moments.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

/**
 * Serves as the visible label and as the accessible name of the radio group.
 */
const QUESTION = 'What’s happening?'

interface MomentSectionProps {
  moment: GroupMoment | null
  open: boolean
  onOpen: () => void
  onPick: (moment: GroupMoment) => void
}

/** A pick replaces the buttons with the "Change" link and back, so whichever appears takes the focus. */
export function MomentSection({ moment, open, onOpen, onPick }: MomentSectionProps) {
  // On opening, the button of the current moment takes the focus, or the first button when no
  // moment is chosen yet.
  return (
    <GroupSection label={QUESTION}>
      {open ? (
        <div className="kivo-group-composer__moments" role="radiogroup" aria-label={QUESTION}>
          {MOMENTS.map((info, index) => (
            <button
              key={info.moment}
              type="button"
              role="radio"
              aria-checked={info.moment === moment}
              autoFocus={moment ? info.moment === moment : index === 0}
              onClick={() => onPick(info.moment)}
            >
              <strong>{info.label}</strong> {info.hint}
            </button>
          ))}
        </div>
      ) : (
        <p className="kivo-group-composer__line">
          {momentInfo(moment).label}
          <LinkButton autoFocus onClick={onOpen}>
            Change
          </LinkButton>
        </p>
      )}
    </GroupSection>
  )
}
