import { ActionButton } from '#ui/ActionButton.tsx'

import './noline.css'
import { noLineCopy } from './noLineCopy.ts'

export interface NoLineStateProps {
  admin: boolean
  /** Who can add this person to a line, when known. */
  adminNames?: readonly string[]
  onOpenLines?: (() => void) | undefined
}

/** Stands in place of the calls page for someone who is on no line. */
export function NoLineState({ admin, adminNames = [], onOpenLines }: NoLineStateProps) {
  const { title, text, action } = noLineCopy({ admin, adminNames })
  return (
    <div className="kivo-noline" role="status">
      <h1 className="kivo-noline__title">{title}</h1>
      <p className="kivo-noline__text">{text}</p>
      {action && onOpenLines && <ActionButton onClick={onOpenLines}>{action}</ActionButton>}
    </div>
  )
}
