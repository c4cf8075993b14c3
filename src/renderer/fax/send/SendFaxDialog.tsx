/*
 * Composes one fax and sends it, with the recipient, pages and cover on the left and a preview of
 * page 1 on the right. The draft is the single source for what the user chose; each render
 * resolves it against the office's numbers, contacts and earlier faxes, and derives from that the
 * input to send, the cover's content and the reason why sending is blocked. Edits come back
 * through one change function, and pages are kept apart in their own hook, whose build function is
 * given to the sending hook. The send button may first raise a question, and a confirmed question
 * goes straight on to sending.
 */
import './sendFax.css'
import { Button, Input, Select, Switch } from 'antd'
import { useId, useState } from 'react'

import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { wasRepeated } from '#renderer/fax/model/faxRules.ts'
import { useFaxContacts } from '#renderer/fax/model/useFaxContacts.ts'
import { useFaxes } from '#renderer/fax/model/useFaxes.ts'
import { useFaxNumbers } from '#renderer/fax/model/useFaxNumbers.ts'
import { PdfCanvas } from '#renderer/fax/pdf/PdfCanvas.tsx'
import { formatPhone } from '#shared/clients/phone.ts'
import type { SentFax } from '#shared/practice/fax.ts'
import { dots, plural } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'
import { FileIcon, SendIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'

import { CoverPage } from './CoverPage.tsx'
import { draftOf, faxSendBlocker, resolveDraft, sendInputOf, type FaxDraft, type ResolvedDraft } from './faxDraft.ts'
import type { FaxStart } from './openSendFax.ts'
import { PageStrip, THUMB_WIDTH } from './PageStrip.tsx'
import { RecipientField } from './RecipientField.tsx'
import { DiscardQuestion, NewNumberQuestion, RepeatedQuestion } from './SendQuestions.tsx'
import { useClientForms } from './useClientForms.ts'
import { useSendFax } from './useSendFax.ts'
import { useSendPages } from './useSendPages.ts'

const PREVIEW_WIDTH = 344
/**
 * Titles by the mode of the start; a start without a mode counts as new.
 */
const TITLES = { new: FAX_COPY.sendFax, resend: FAX_COPY.sendAgain, change: 'Send to another number' }

export interface SendFaxDialogProps {
  start: FaxStart
  practice: string
  onClose: () => void
  /**
   * The name is null when the recipient is known by number alone.
   */
  onSent: (sent: SentFax, toName: string | null) => void
}

/** One fax. Mount it anew for every opening, so that nothing carries over to the next. */
export function SendFaxDialog({ start, practice, onClose, onSent }: SendFaxDialogProps) {
  const { client, docs = [] } = start
  const blockerId = useId()
  const [faxes, offices, own] = [useFaxes(), useFaxContacts(), useFaxNumbers()]
  const forms = useClientForms(client?.submissionIds)
  // The start is read into the draft on the first render only. A later change of the start prop
  // would not reach the draft, which is why each opening needs a fresh mount.
  const [draft, setDraft] = useState(() => draftOf(start))
  // Tells whether there is something to lose on closing. Changed fields, moved or removed pages
  // and added documents set it; the automatic cover default further down does not.
  const [edited, setEdited] = useState(false)
  // One value for all three questions, so two of them can't be open at once.
  const [question, setQuestion] = useState<'discard' | 'new number' | 'repeated' | null>(null)
  const [docError, setDocError] = useState<string | null>(null)
  const { pages, setPages, adding, add, build } = useSendPages(docs, setDocError)
  const send = useSendFax(build, onSent)

  // Contacts need both the feature switch and a list that is supported. When this is off, the
  // recipient field offers no suggestions and no saving of an office.
  const contactsOn = faxes.features.contacts && offices.status !== 'unsupported'
  const context = { numbers: own.numbers, faxContacts: offices.items, contactsOn, faxes: faxes.items }
  const resolved = resolveDraft(draft, context)
  const { to, toName, from, cover, coverDefault, firstFax } = resolved
  // Sets state during render, so React renders again with the new draft before anything is
  // painted. It waits until the faxes have stopped loading, because the default is worked out with
  // them. The comparison is what ends the repetition: once the draft holds the same default,
  // nothing is set.
  if (faxes.status !== 'loading' && draft.coverDefault !== coverDefault) setDraft({ ...draft, coverDefault })
  // Can be empty while the draft isn't complete, so it is checked again right before sending.
  const input = sendInputOf(draft, resolved, start)
  // A cover counts as one page: 3 pages with a cover make 4, and without it 3.
  const total = pages.length + Number(cover)
  // The page count includes the cover without asking whether it is on, because these props are
  // used only where a cover is drawn.
  const coverProps = { practice, from, to, toName, pages: pages.length + 1, subject: draft.subject, note: draft.note }
  // A document error goes first and hides a send error, so it has to be cleared before a new
  // attempt.
  const error = docError ?? send.error

  // The order decides which single reason the user sees: an unsettled send, then the practice's
  // own numbers, then pages still opening, and last what the draft itself lacks. Null means that
  // the button is enabled unless a send is running.
  function whyBlocked(): string | null {
    // An unsettled send ignores the other reasons, since the fields are inert then and the user
    // couldn't act on them. Until it expires the button stays usable for checking; after that the
    // user is told to look among the sent faxes.
    if (send.unsettled) return send.expired ? 'Look in Faxes › Sent before you start this fax again.' : null
    if (!own.loaded) return 'Looking up your fax numbers…'
    // With this reason the line also carries a link that loads the numbers again.
    if (own.error) return `${FAX_COPY.numbersErrorTitle}.`
    return adding ? 'Opening the pages…' : faxSendBlocker(resolved, pages.length)
  }
  const blocker = whyBlocked()

  function change(fields: Partial<FaxDraft>) {
    setEdited(true)
    // Merges into the latest draft instead of the rendered one, so two changes made before the
    // next render both survive.
    setDraft((before) => ({ ...before, ...fields }))
  }

  // The last step for the button and for the questions. It closes the question first, and then
  // checks input and blocker again, because either may have changed while the question was open.
  // If something is in the way, nothing is sent and the blocker's text is visible once more.
  function sendNow() {
    setQuestion(null)
    setDocError(null)
    if (input && !blocker) send.run(input)
  }

  // An unsettled send skips the questions, as they were passed when it was first started.
  // Otherwise one question at most is asked: a new number goes before a repeated fax, and
  // confirming either leads to sendNow and not back here.
  function askOrSend() {
    if (send.unsettled) sendNow()
    else if (firstFax) setQuestion('new number')
    else if (wasRepeated(start.failed, to, faxes.items)) setQuestion('repeated')
    else sendNow()
  }

  // Asks before dropping edits, but not while a send is running or unsettled: the question says
  // that the fax hasn't been sent, which couldn't be promised then.
  const close = () => (edited && !send.busy && !send.unsettled ? setQuestion('discard') : onClose())

  return (
    <Dialog
      title={
        <>
          <span aria-hidden>
            <SectionMarker variant="eyebrow">{client ? `From ${client.name}’s page` : FAX_COPY.title}</SectionMarker>
          </span>
          {TITLES[start.mode ?? 'new']}
        </>
      }
      width={1100}
      centered
      closeOnOutsideClick={false}
      onClose={close}
    >
      <div className="kivo-send-fax">
        <div className="kivo-send-fax__compose">
          <div className="kivo-send-fax__fields" inert={send.busy || send.unsettled}>
            <section>
              <h3>To</h3>
              <RecipientField draft={draft} resolved={resolved} context={context} onChange={change} />
            </section>
            {own.numbers.length > 1 && (
              <Field label="From">
                {({ id }) => (
                  <Select
                    id={id}
                    value={from?.id ?? null}
                    options={own.numbers.map((number) => ({
                      value: number.id,
                      label: dots(number.displayName, formatPhone(number.phoneNumber)),
                    }))}
                    onChange={(fromId) => change({ fromId })}
                  />
                )}
              </Field>
            )}
            <section>
              <h3>Pages {pages.length > 0 && <small>{sendPagesLabel(pages.length, cover)}</small>}</h3>
              {docs.some(({ dropFirstPage }) => dropFirstPage) && (
                <small>The cover page of the earlier fax is left out.</small>
              )}
              <PageStrip
                pages={pages}
                cover={cover && <CoverPage {...coverProps} width={THUMB_WIDTH} />}
                forms={forms}
                onChange={(next) => {
                  // Page changes bypass the change function, so they have to mark the dialog as
                  // edited themselves.
                  setEdited(true)
                  setPages(next)
                }}
                onAdd={(source) => {
                  setEdited(true)
                  // Done before the add, so that a document error seen afterwards belongs to this
                  // document and not to the one before.
                  setDocError(null)
                  send.clear()
                  add(source)
                }}
              />
            </section>
            <CoverFields draft={draft} resolved={resolved} clientName={client?.name} onChange={change} />
          </div>

          {error && (
            <p className="kivo-dialog__error" role="alert">
              {error}
            </p>
          )}
          {blocker && !send.busy && (
            <small id={blockerId}>
              {blocker} {own.error && <LinkButton onClick={() => void own.reload()}>Try again</LinkButton>}
            </small>
          )}
          <footer className="kivo-send-fax__footer">
            <p>
              <b>{plural(total, 'page')}</b> {footerRest(resolved, own.numbers.length > 1, client?.name)}
              {firstFax && <em>{dots(formatPhone(to), 'a number you haven’t faxed')}</em>}
            </p>
            <Button onClick={close}>Cancel</Button>
            <Button
              type="primary"
              icon={<SendIcon size={16} />}
              disabled={send.busy || blocker !== null}
              aria-describedby={blocker ? blockerId : undefined}
              onClick={askOrSend}
            >
              {send.busy ? 'Sending…' : send.unsettled ? 'Check, and send if it didn’t' : 'Send fax'}
            </Button>
          </footer>
        </div>

        <aside className="kivo-send-fax__preview" aria-label="Page 1">
          <SectionMarker level={3}>{dots('Page 1', cover && 'cover page')}</SectionMarker>
          {cover ? (
            <CoverPage {...coverProps} width={PREVIEW_WIDTH} />
          ) : pages[0] ? (
            <PdfCanvas key={pages[0].key} doc={pages[0].doc.pdf} n={pages[0].n} width={PREVIEW_WIDTH} label="Page 1" />
          ) : (
            <div className="kivo-send-fax__blank">
              <FileIcon size={24} />
              Add the pages to fax
            </div>
          )}
          <small>
            {cover
              ? 'Updates as you type. The confidentiality notice is always included.'
              : 'This is the first page they’ll see.'}
          </small>
        </aside>
      </div>

      {question === 'discard' && <DiscardQuestion onKeep={() => setQuestion(null)} onConfirm={onClose} />}
      {question === 'new number' && (
        <NewNumberQuestion to={to} toName={toName} pages={total} onKeep={() => setQuestion(null)} onConfirm={sendNow} />
      )}
      {question === 'repeated' && (
        <RepeatedQuestion to={toName ?? formatPhone(to)} onKeep={() => setQuestion(null)} onConfirm={sendNow} />
      )}
    </Dialog>
  )
}

/**
 * Three pages with a cover read "4 pages · cover + 3"; without one the cover part is left out. The
 * hint about dragging follows either way.
 */
const sendPagesLabel = (pages: number, cover: boolean) =>
  dots(cover ? `${pages + 1} pages · cover + ${pages}` : plural(pages, 'page'), 'drag to reorder')

/**
 * Finishes the sentence that starts with the page total. Without a number it asks for a recipient;
 * otherwise it names the recipient, or the formatted number if there is no name. The sender is
 * added only when the practice has several numbers to choose from, and the client's story only
 * when the fax was started for a client.
 */
function footerRest({ to, toName, from }: ResolvedDraft, severalNumbers: boolean, client: string | undefined) {
  if (!to) return '· choose who it goes to'
  const route = `to ${toName ?? formatPhone(to)}${severalNumbers && from ? ` from ${from.displayName}` : ''}`
  return dots(route, client && `saved to ${client}’s story`)
}

interface CoverFieldsProps {
  draft: FaxDraft
  resolved: ResolvedDraft
  clientName: string | undefined
  onChange: (change: Partial<FaxDraft>) => void
}

/**
 * Shows the resolved cover state, not the raw choice in the draft, so the switch is right also
 * when the default turned the cover on. Using the switch, or typing a subject or note, records an
 * explicit choice in the draft. The two text fields exist only while the cover is on, but their
 * words stay in the draft when it is turned off.
 */
function CoverFields({ draft, resolved: { cover, firstFax }, clientName, onChange }: CoverFieldsProps) {
  // Tells a cover for a first fax from any other, so that the user learns why it is there before
  // turning it off.
  const whenOn = firstFax
    ? 'On, because it’s the first fax to this number. Offices expect one.'
    : 'On. The confidentiality notice is always included.'
  // Whoever writes on the page wants it, also for another number.
  const write = (words: Partial<FaxDraft>) => onChange({ ...words, coverOn: true })
  return (
    <section>
      <div className="kivo-send-fax__switch">
        <Switch aria-label="Cover page" checked={cover} onChange={(coverOn) => onChange({ coverOn })} />
        <div>
          <h3>Cover page</h3>
          <small>
            {cover ? whenOn : 'Off for offices you’ve faxed before. It turns on by itself for a new number.'}
          </small>
        </div>
      </div>
      {cover && (
        <>
          <Field label="Subject">
            {(control) => (
              <Input
                {...control}
                maxLength={150}
                placeholder={clientName ? `Records you asked for: ${clientName}` : 'What this is'}
                value={draft.subject}
                onChange={({ target }) => write({ subject: target.value })}
              />
            )}
          </Field>
          <Field label="Note">
            {(control) => (
              <Input.TextArea
                {...control}
                rows={2}
                maxLength={1000}
                value={draft.note}
                onChange={({ target }) => write({ note: target.value })}
              />
            )}
          </Field>
        </>
      )}
    </section>
  )
}
