/*
 * Asks for the document that proves the number belongs to the customer, and shows it while it
 * uploads and once it is on file. Both the “Choose a file” button and “Replace it” click one
 * hidden file chooser, which sends the file as an `upload` event. The name shown during an upload
 * comes from the running call, and afterwards from the port's bill. The `proof` event switches
 * between the kinds of document that the guide offers.
 */
import './proofStep.css'
import { useRef } from 'react'

import { proofCopy } from '#renderer/porting/guides/guideFor.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { FileChooser } from '#ui/FileChooser.tsx'
import { CheckIcon, FileIcon, UploadIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

import { guideOf } from './flowView.ts'
import { HowToPanel } from './HowToField.tsx'
import type { KeepNumberState } from './useKeepNumber.ts'

/**
 * Used when `guideOf` gives no guide, as in any look other than “guided”. A null `switchTo` hides
 * the link to another kind of proof.
 */
const PLAIN_COPY = {
  title: 'Upload a recent bill',
  checks: [
    'From the last 30 days, with your name, address and this number',
    'A PDF from your online account, or a clear photo of the paper bill (up to 10 MB)',
  ],
  switchTo: null,
}

export function ProofStep({ keep, compact }: { keep: KeepNumberState; compact: boolean }) {
  const { flow, send } = keep
  const { port, busy, errors, proof } = flow
  const picker = useRef<HTMLInputElement>(null)
  const guide = guideOf(flow)
  const { title, checks, switchTo } = guide ? proofCopy(guide, proof) : PLAIN_COPY
  const choose = () => picker.current?.click()
  // Only this step's own call counts: while another call is busy this stays null, and the file on
  // record or the button remains visible. During an upload both are hidden, so no second file can
  // be chosen from here.
  const uploading = busy?.name === 'uploadBill' ? busy.file.name : null
  return (
    <section className="kivo-proof-step" aria-label={title}>
      <h3 className="kivo-text-heading">{title}</h3>
      <p>Carriers use it to confirm the number is yours.</p>
      <ul>
        {checks.map((check) => (
          <li key={check}>
            <CheckIcon size={16} />
            {check}
          </li>
        ))}
      </ul>
      <div role="status">
        {uploading && (
          <p className="kivo-proof-step__file">
            <KivoLoader size={16} decorative />
            <b>{uploading}</b> Uploading…
          </p>
        )}
      </div>
      {!uploading &&
        (port?.bill?.uploaded ? (
          <p className="kivo-proof-step__file">
            <FileIcon size={18} />
            <b>{port.bill.filename}</b>
            uploaded{port.bill.document_type === 'screenshot' && ' · screenshot'}
            <LinkButton onClick={choose}>Replace it</LinkButton>
          </p>
        ) : (
          <button type="button" className="kivo-proof-step__choose" onClick={choose}>
            <UploadIcon size={18} />
            Choose a file
          </button>
        ))}
      <FileChooser ref={picker} accept=".pdf,.png,.jpg,.jpeg" onChoose={(file) => send({ type: 'upload', file })} />
      {errors.bill ? <ErrorLine>{errors.bill}</ErrorLine> : <p className="kivo-text-quiet">PDF, PNG or JPEG</p>}
      {switchTo && (
        <div>
          <LinkButton onClick={() => send({ type: 'proof', proof: switchTo.type })}>{switchTo.label}</LinkButton>
        </div>
      )}
      {compact && <HowToPanel keep={keep} />}
    </section>
  )
}
