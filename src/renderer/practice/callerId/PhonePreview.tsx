/*
 * Draws a phone that is receiving the practice's call, with the number above the caller ID name.
 * While the name is null the number takes its place and so appears twice. Screen readers get the
 * drawing as one image, so its label has to carry both number and name.
 */
import './phonePreview.css'
import { CALLER_ID_COPY } from '#renderer/frame/practice/callerIdCopy.ts'
import { PhoneHangupIcon, PhoneIcon } from '#ui/icons/icons.ts'

/** A client's phone while the practice calls it. */
export function PhonePreview({ number, name }: { number: string; name: string | null }) {
  const description = `A phone being called from ${number}${name ? `, showing ${name}` : ''}`
  return (
    <figure className="kivo-text-quiet kivo-phone-preview">
      <div className="kivo-phone-preview__screen" role="img" aria-label={description}>
        <span>{number}</span>
        <span className="kivo-phone-preview__name">{name ?? number}</span>
        <span>mobile</span>
        <span className="kivo-phone-preview__buttons">
          <PhoneHangupIcon size={22} />
          <PhoneIcon size={22} />
        </span>
      </div>
      <figcaption>{CALLER_ID_COPY.previewCaption}</figcaption>
    </figure>
  )
}
