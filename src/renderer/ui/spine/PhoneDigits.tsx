import './spine.css'
import { numberRuns } from './spineText.ts'

/** Sets only the digits in figures of one width, so that brackets and hyphens keep theirs. */
export function PhoneDigits({ children }: { children: string }) {
  return numberRuns(children).map(({ text, digits }, index) =>
    digits ? (
      <span key={index} className="kivo-spine-tnum">
        {text}
      </span>
    ) : (
      text
    ),
  )
}
