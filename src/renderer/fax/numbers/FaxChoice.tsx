/*
 * Draws one card with an icon, a title and a text, as a button or as a plain block. Whether
 * onClick is given decides both the element and the icon at its end.
 */
import './faxNumbers.css'
import { CheckIcon, ChevronRightIcon, type KivoIcon } from '#ui/icons/icons.ts'

export interface FaxChoiceProps {
  icon: KivoIcon
  title: string
  text: string
  /** Without it, the card shows as the chosen way. */
  onClick?: () => void
  disabled?: boolean
}

/** One way to get a fax number. */
export function FaxChoice({ icon: Icon, title, text, onClick, disabled }: FaxChoiceProps) {
  const content = (
    <>
      <span className="kivo-fax-numbers__badge">
        <Icon size={18} />
      </span>
      <span>
        <b>{title}</b>
        <small>{text}</small>
      </span>
      {onClick ? <ChevronRightIcon size={16} /> : <CheckIcon size={16} />}
    </>
  )
  // A card without onClick is a div, so it takes no keyboard focus and disabled has no effect on
  // it.
  if (!onClick) return <div className="kivo-fax-numbers__choice">{content}</div>
  return (
    <button type="button" className="kivo-fax-numbers__choice" disabled={disabled} onClick={onClick}>
      {content}
    </button>
  )
}
