/*
 * Draws the answers of one submission: texts first, then signatures, then files. Before anything
 * is drawn, the answers are cut to a budget of items and letters, and each click on the button
 * below raises that budget by one more step. Only the part that fits is prepared for wrapping and
 * sorted into the three groups. Saving a file is handed to the parent, by field and file index.
 */
import { useState } from 'react'

import './formBlock.css'
import { formName } from '#renderer/forms/inbox/inboxItems.ts'
import {
  signedAtText,
  wrappableAnswer,
  type AnswerOf,
  type InboxAnswer,
  type SubmissionDetail,
} from '#shared/forms/formsInbox.ts'
import { dayLabel, timeLabel } from '#shared/time/day.ts'
import { dots, fileSize } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { FileIcon, ImageIcon } from '#ui/icons/icons.ts'

/** No real form has as many questions. */
const SHOWN_AT_ONCE = 300
/** About ten pages. */
const LETTERS_AT_ONCE = 30_000

/** An answer with more characters than this is a paragraph below its question. */
const LONG_ANSWER = 90
/**
 * 90 characters still sit beside the question and 91 go below it. A line break makes even a short
 * answer long.
 */
const isLong = (text: string) => text.length > LONG_ANSWER || text.includes('\n')

type OnSave = (fieldId: string, index: number) => void

interface FormBlockProps {
  detail: SubmissionDetail
  inPacket: boolean
  /** Who filled it out, if that isn’t whose packet it is. */
  from: string | null
  /**
   * `null` while the practice’s time zone isn’t known.
   */
  timeZone: string | null
  now: number
  onSave: OnSave
}

/** Anybody can send thousands of answers, files or lines. Drawing them all would stop the page, and with it the calls. */
function firstOf(answers: InboxAnswer[], steps: number) {
  const first: InboxAnswer[] = []
  // The budget starts over on each render and grows with the steps: 300 items and 30,000 letters
  // at first, 600 and 60,000 after one click.
  let [left, room] = [steps * SHOWN_AT_ONCE, steps * LETTERS_AT_ONCE]
  const cut = (words: string) => (words.length > room ? `${words.slice(0, room)}…` : words)
  for (const answer of answers) {
    // Checked before each answer, so the one that uses up the budget is still shown, though cut.
    if (left <= 0 || room <= 0) break
    const shown = { ...answer, label: cut(answer.label), text: cut(answer.text) }
    first.push(shown.kind === 'files' ? { ...shown, files: shown.files.slice(0, left) } : shown)
    // Files count one by one, and a question without files still costs 1, or a long run of empty
    // ones would be free.
    left -= answer.kind === 'files' ? Math.max(1, answer.files.length) : 1
    // The full length is charged, not the cut one, so a cut answer leaves `room` below zero. A
    // 10-letter label with 40,000 letters of text gives 30,000 − 40,010 = −10,010, and that is how
    // the cut is noticed.
    room -= answer.label.length + (answer.kind === 'files' ? 0 : answer.text.length)
  }
  // Zero is not enough to mean more: exactly 300 short answers leave `left` at 0 with nothing held
  // back. With 350 files in one answer, 300 are shown and `left` is −50.
  return { first, hasMore: left < 0 || room < 0 || first.length < answers.length }
}

/** Many questions refer to the one before, so the answers keep their order. */
function groupAnswers(answers: InboxAnswer[]) {
  return {
    texts: answers.filter((answer) => answer.kind === 'text'),
    signatures: answers.filter((answer) => answer.kind === 'signature'),
    files: answers.filter((answer) => answer.kind === 'files'),
  }
}

export function FormBlock({ detail, inPacket, from, timeZone, now, onSave }: FormBlockProps) {
  const [steps, setSteps] = useState(1)
  const { first, hasMore } = firstOf(detail.answers, steps)
  // Cutting comes first, so `wrappableAnswer` never has to work through the held-back text.
  const { texts, signatures, files } = groupAnswers(first.map(wrappableAnswer))
  const day = dayLabel(detail.received_at, now)
  // In a packet the form’s title already takes the `h3`, so the headings inside it go one level
  // down.
  const Heading = inPacket ? 'h4' : 'h3'
  return (
    <div className="kivo-form-block" role="group" aria-label={formName(detail)}>
      {inPacket && (
        <h3 className="kivo-form-block__title">
          {formName(detail)}{' '}
          <small>{dots(from, `${day === 'Today' ? '' : `${day} `}${timeLabel(detail.received_at)}`)}</small>
        </h3>
      )}
      {detail.answers.length === 0 && <p className="kivo-form-block__muted">No answers</p>}
      {texts.length > 0 && !inPacket && <h3>Answers</h3>}
      {texts.length > 0 && (
        <dl className="kivo-form-block__rows">
          {texts.map(({ id, label, text }) => (
            <div key={id} data-long={isLong(text)}>
              <dt>{label}</dt>
              <dd>{text || <span className="kivo-form-block__muted">Not answered</span>}</dd>
            </div>
          ))}
        </dl>
      )}
      {signatures.length > 0 && <Heading>{signatures.length === 1 ? 'Signature' : 'Signatures'}</Heading>}
      {signatures.map((answer) => (
        <Signature key={answer.id} answer={answer} timeZone={timeZone} named={signatures.length > 1} />
      ))}
      {files.length > 0 && <Heading>Files</Heading>}
      {files.map((answer) => (
        <Files key={answer.id} answer={answer} onSave={onSave} />
      ))}
      {hasMore && <ActionButton onClick={() => setSteps(steps + 1)}>Show more answers</ActionButton>}
    </div>
  )
}

/** `named` tells a client's signature from a guardian's. */
function Signature({
  answer,
  timeZone,
  named,
}: {
  answer: AnswerOf<'signature'>
  timeZone: string | null
  named: boolean
}) {
  const { label, text: name, signatureImage, signedAt, signedDate } = answer
  // The exact time wins. The date is the fallback and is shown just as it was given.
  const when = signedAtText(signedAt, timeZone) ?? (signedDate && `Signed ${signedDate}`)
  // The time needs an image or a name beside it, so that “Not signed” never carries a signing
  // date.
  const caption = dots(named && label, (signatureImage || name) && dots(name, when))
  return (
    <figure className="kivo-form-block__signature">
      {signatureImage ? (
        <img src={signatureImage} alt={name ? `Signature of ${name}` : 'Signature'} />
      ) : (
        <span className={name ? 'kivo-form-block__typed' : 'kivo-form-block__muted'}>{name || 'Not signed'}</span>
      )}
      {caption && <figcaption>{caption}</figcaption>}
    </figure>
  )
}

function Files({ answer: { id, label, files }, onSave }: { answer: AnswerOf<'files'>; onSave: OnSave }) {
  // A file question left empty is still named, so the reader can tell that it was asked.
  if (files.length === 0) return <p className="kivo-form-block__muted">{label}: no file</p>
  // `index` comes with the file and is what `onSave` passes on, so it must not be replaced by the
  // position in this list. A size of 0 is left out, and anything below 1,024 bytes is shown as
  // 1,024.
  return files.map(({ index, file_name, content_type, size_bytes }) => (
    <div key={index} className="kivo-form-block__file">
      {content_type.startsWith('image/') ? <ImageIcon size={20} /> : <FileIcon size={20} />}
      <div>
        <strong>{file_name}</strong>
        <small>{dots(label, size_bytes > 0 && fileSize(Math.max(size_bytes, 1024)))}</small>
      </div>
      <ActionButton aria-label={`Save ${file_name}`} onClick={() => onSave(id, index)}>
        Save
      </ActionButton>
    </div>
  ))
}
