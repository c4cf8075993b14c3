/*
 * Edits one e-mail template, new or existing, as a secure message or a regular e-mail.
 * `TemplateEditor` only decides which version is open; `OpenTemplate` holds the draft, what the
 * service has, and the version the draft began from. Edits go through `change`, while saving,
 * testing and removing go through `during`, which lets one request run at a time. The version goes
 * along with saving and removing so that a colleague's change is noticed, and `reload` then opens
 * theirs while offering the person's own words again.
 */
import './templateEditor.css'
import { Button, Input } from 'antd'
import { useMemo, useRef, useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { railFields } from '#renderer/email/editor/blockWords.ts'
import { DraftOffer } from '#renderer/email/editor/DraftOffer.tsx'
import type { EditorController } from '#renderer/email/editor/editorController.ts'
import { EmailEditor } from '#renderer/email/editor/EmailEditor.tsx'
import { useLocalDraft } from '#renderer/email/editor/useLocalDraft.ts'
import { validateEmailBlockSpec } from '#renderer/email/editor/validateSpec.ts'
import { oneLine } from '#shared/email/email.ts'
import { TEMPLATE_LIMITS, type EmailTemplate, type TemplateFields } from '#shared/email/emailTemplates.ts'
import { Banner } from '#ui/Banner.tsx'
import { beforeLeaving } from '#ui/beforeLeaving.ts'
import { Field } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { ChevronLeftIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import { createTemplateSaver } from './createTemplateSaver.ts'
import { SecureEditor } from './SecureEditor.tsx'
import {
  draftOf,
  draftProblems,
  isEditable,
  parseSecure,
  sameDraft,
  saveInputOf,
  storedWords,
  wordsOf,
  type TemplateDraft,
} from './templateDraft.ts'
import { archiveBlockedText, sendsAsLabel, TEMPLATES_COPY } from './templateWords.ts'

export interface TemplateEditorProps {
  /** Null for a new one. */
  template: EmailTemplate | null
  /**
   * While this is null, no fields are offered for either kind.
   */
  fields: TemplateFields | null
  /** Where tests go. */
  userEmail: string
  onClose: () => void
  /**
   * Gets the service's answer, not the draft; the editor stays open afterwards.
   */
  onSaved: (template: EmailTemplate) => void
  onArchived: () => void
}

/**
 * One message at a time, in the footer. The two flags decide which link stands beside it: "Reload"
 * for `conflict`, saving as a new template for `gone`.
 */
interface Notice {
  tone: 'ok' | 'problem'
  text: string
  /** A colleague has changed the template. It stays until their version is loaded. */
  conflict?: boolean
  /** A colleague has removed it. The person's own words can still be kept. */
  gone?: boolean
}

/** Opens the template, and again when a colleague's version is loaded; drafts then carry the person's own words over. */
export function TemplateEditor({ template, ...props }: TemplateEditorProps) {
  // The prop is read only on the first render; after that the opened version lives here. Counting
  // up `times` changes the key, so React builds `OpenTemplate` anew and no draft, notice or
  // version of the earlier opening is left over.
  const [opened, setOpened] = useState({ template, times: 0 })
  const reopen = (fresh: EmailTemplate) => setOpened({ template: fresh, times: opened.times + 1 })
  return <OpenTemplate key={opened.times} template={opened.template} onReload={reopen} {...props} />
}

interface OpenTemplateProps extends TemplateEditorProps {
  /**
   * Called only with a version newer than the one the words began from.
   */
  onReload: (template: EmailTemplate) => void
}

/**
 * Names the running request, so that its own button can show progress while the others are merely
 * disabled.
 */
type Busy = 'save' | 'test' | 'archive' | null

/**
 * Everything set up from `first` is read once, when this mounts. A newer version therefore has to
 * come through `onReload`, which mounts it again; a changed prop alone wouldn't reach the draft.
 */
function OpenTemplate({
  template: first,
  fields,
  userEmail,
  onClose,
  onSaved,
  onArchived,
  onReload,
}: OpenTemplateProps) {
  // Replaced by the service's answer after a save. That is how a new template gets its id, and
  // from then on it can be tested and removed.
  const [template, setTemplate] = useState(first)
  /** What the service has. */
  const [saved, setSaved] = useState(() => draftOf(first))
  // Starts as the very object in `saved`, so a freshly opened template has no unsaved changes.
  const [draft, setDraft] = useState(saved)
  /** The version that the words began from. */
  const [version, setVersion] = useState(first?.version ?? 0)
  // Reported by the block editor, and counted as unsaved along with the differences in `draft`.
  const [typed, setTyped] = useState(false)
  const [notice, setNotice] = useState<Notice | null>(null)
  const [problems, setProblems] = useState<string[]>([])
  const [busy, setBusy] = useState<Busy>(null)
  // Removing takes two presses: the first sets this and shows the question, the second calls
  // `archive`.
  const [removing, setRemoving] = useState(false)
  const [tookWords, setTookWords] = useState(false)
  // The way to the block editor, which has an open panel and a stored draft of its own. It can be
  // null, so its uses outside that editor are guarded.
  const controller = useRef<EditorController>(null)
  // Made once for each opening, in the state's initializer. Made in the render itself, the saver
  // would be a new one each time and lose whatever it keeps between two saves.
  const [send] = useState(() => createTemplateSaver((input) => window.kivo.emailTemplates.save(input)))

  // All unsaved new templates share the key "new"; the id takes over after the first save.
  const draftKey = template?.id ?? 'new'
  // Stores the words beside the block editor's own draft. The suffix keeps the two apart, as that
  // editor uses plain `draftKey`.
  const words = useLocalDraft({
    draftKey: `${draftKey}_secure`,
    saved: wordsOf(saved),
    version,
    read: () => wordsOf(draft),
    accept: (stored) => storedWords(stored, saved),
  })

  // Has to stay the same array between renders, since the parsing below depends on it. Otherwise
  // the text would be parsed at every render, and the preview would get a new object each time.
  const secureFields = useMemo(() => railFields(fields?.secure ?? []), [fields])
  const parsed = useMemo(
    () => parseSecure(draft.pageTitle, draft.secureText, secureFields),
    [draft.pageTitle, draft.secureText, secureFields],
  )
  const secureOnly = template?.secure_only ?? false
  const regular = draft.sendsAs === 'regular'
  const dirty = typed || !sameDraft(draft, saved)
  const usedIn = template?.used_in.length ?? 0

  // Merges into the latest draft and not the rendered one, so two changes in a row both count. An
  // edit makes the listed problems and most notices stale, but a conflict isn't solved by typing,
  // so that notice stays.
  function change(part: Partial<TemplateDraft>) {
    setDraft((before) => ({ ...before, ...part }))
    setProblems([])
    setNotice((shown) => (shown?.conflict ? shown : null))
  }

  /** One at a time. `failed` is said when the request throws. */
  async function during(what: Exclude<Busy, null>, failed: string, work: (isCurrent: () => boolean) => Promise<void>) {
    // A second request is dropped, not queued.
    if (busy) return
    // Taken before the request starts, so that the work can tell afterwards whether the same
    // session is still there.
    const isCurrent = sameSession()
    setBusy(what)
    try {
      await work(isCurrent)
    } catch {
      // Reached only when the request throws; a refusal is an ordinary answer, and `work` gives
      // its own words for it.
      setNotice({ tone: 'problem', text: failed })
    }
    // Runs after a failure too, and after an early `return` in `work`, which leaves only that
    // function. Without it every button would stay disabled.
    setBusy(null)
  }

  // Checks the draft, sends it, and on success makes what was sent the new base for comparing.
  // With `asNew` the words are saved as a separate template, which is how they survive when a
  // colleague has removed the original.
  function save(asNew = false) {
    // A block that is being edited has its words in the open panel, so the editor is asked to take
    // them in first. The secure view has no such panel and uses the spec already in the draft.
    const spec = regular ? controller.current?.settle() : draft.spec
    // The open panel says what is wrong.
    if (!spec) return
    // The trimmed copy is what gets checked and sent. The fields keep their blanks until the save
    // succeeds, so a refusal doesn't alter what the person typed.
    const sent = { ...draft, spec, name: draft.name.trim(), subject: draft.subject.trim() }
    // An empty list from the spec check means that it is in order. Any problem found here stops
    // the save before a request is made.
    const found = draftProblems(sent, { secureOnly, secure: parsed, specOk: validateEmailBlockSpec(spec).length === 0 })
    setProblems(found)
    if (found.length > 0) return
    // Null asks for a new template. Otherwise `version` tells the service what the words began
    // from: if that was 3 and a colleague has saved since, the answer is a refusal with
    // `template_changed`.
    const existing = asNew ? null : template && { id: template.id, version }
    const input = saveInputOf(sent, parsed.ok ? parsed.content : null, existing)
    void during('save', TEMPLATES_COPY.saveFailed, async (isCurrent) => {
      const result = await send(input)
      // An answer that comes after the session has changed must not touch the stored drafts or the
      // screen.
      if (!isCurrent()) return
      if (!result.ok) {
        // Every refusal shows its message; only these two also offer a way out.
        const [conflict, gone] = [result.problem === 'template_changed', result.problem === 'not_found']
        return setNotice({ tone: 'problem', text: result.message, conflict, gone })
      }
      // Takes what was sent, not the draft of this moment, so words typed during the save aren't
      // marked as saved.
      words.markSaved(wordsOf(sent))
      // The block editor looks after its own stored draft. In the secure view it isn't shown, so
      // that draft is cleared directly; a failure there doesn't spoil the save.
      if (regular) controller.current?.markSaved(spec)
      else void window.kivo.emailDrafts.clear(draftKey).catch(() => {})
      setTemplate(result.template)
      // The next save has to start from this version, or the person's own last save would look
      // like a colleague's change.
      setVersion(result.template.version)
      // The draft is then brought in line with the trimmed values. A name sent as "Intake"
      // replaces " Intake " if the field is untouched; if it has become " Intake 2" meanwhile, it
      // stays and the template counts as changed.
      setSaved(sent)
      // What was typed during the save stays, and counts as unsaved.
      setDraft((now) => ({
        ...now,
        name: now.name === draft.name ? sent.name : now.name,
        subject: now.subject === draft.subject ? sent.subject : now.subject,
      }))
      setNotice({ tone: 'ok', text: 'Template saved.' })
      onSaved(result.template)
    })
  }

  // Loads the colleague's version after a conflict. Nothing is replaced until a newer version is
  // in hand, so a failed reload leaves the draft as it was.
  async function reload() {
    if (!template) return
    // Stores the person's own words, so that they are offered with the colleague's version.
    await beforeLeaving()
    const fresh = await window.kivo.emailTemplates.get(template.id).catch(() => null)
    if (!fresh || fresh.archived) return setNotice({ tone: 'problem', text: TEMPLATES_COPY.gone, gone: true })
    // Without a connection this is the version that we have already.
    if (fresh.version > version) onReload(fresh)
    else setNotice({ tone: 'problem', text: TEMPLATES_COPY.reloadFailed, conflict: true })
  }

  // Sends only the id, so the test shows the saved template and not the draft. That is why the
  // button is disabled while there are unsaved changes.
  function sendTest() {
    if (!template) return
    void during('test', TEMPLATES_COPY.testFailed, async () => {
      const result = await window.kivo.emailTemplates.test(template.id)
      setNotice(result.ok ? { tone: 'ok', text: `Sent to ${userEmail}` } : { tone: 'problem', text: result.message })
    })
  }

  // Sends the version too, so a template that a colleague has just changed isn't removed unseen.
  function archive() {
    if (!template) return
    void during('archive', TEMPLATES_COPY.removeFailed, async (isCurrent) => {
      const result = await window.kivo.emailTemplates.archive(template.id, version)
      if (!isCurrent()) return
      if (result.ok) {
        // Both stored drafts go with the template: the words here, the blocks through their editor
        // or, without it, directly.
        words.drop()
        if (controller.current) controller.current.dropDraft()
        else void window.kivo.emailDrafts.clear(draftKey).catch(() => {})
        return onArchived()
      }
      // A refusal closes the question, and the notice below takes its place. If the template has
      // come into use, the text says so, counting one use when no number is given.
      setRemoving(false)
      setNotice({
        tone: 'problem',
        text: result.problem === 'template_in_use' ? archiveBlockedText(result.usedIn ?? 1) : result.message,
        conflict: result.problem === 'template_changed',
      })
    })
  }

  // Puts the stored words into the draft. Both views use it: the block editor through `onTake`,
  // the secure one through `DraftOffer`.
  function takeDraft() {
    const offer = words.decide(true)
    if (!offer) return
    // `kind` only marks the stored record and isn't a field of the draft, so it is left out before
    // merging.
    const { kind: _kind, ...own } = offer.content
    change(own)
    // Tells the block editor, through `isTaken`, that the offer was accepted.
    setTookWords(true)
  }

  // The last saved name; the heading doesn't follow the typing.
  const title = template?.name ?? 'New template'
  const head = (
    <header className="kivo-template-editor__head">
      <LinkButton icon={<ChevronLeftIcon size={14} />} onClick={onClose}>
        Templates
      </LinkButton>
      <h2>{title}</h2>
    </header>
  )
  // Stands after all the hooks, because React needs them to run in the same order at each render.
  // It looks at the template as it was opened, so a later save can't switch the editor to this
  // banner.
  if (!isEditable(first)) {
    return (
      <section className="kivo-template-editor" aria-label={`Edit ${title}`}>
        {head}
        <Banner>{TEMPLATES_COPY.unreadable}</Banner>
      </section>
    )
  }

  // A new template can be saved at any time, an existing one only with changes. Removing is
  // offered only while `used_in` is empty. Switching from regular to secure first settles the open
  // panel, and if its words can't be read the switch doesn't happen. Both views write to the same
  // `draft`, so the words of one are kept while the other is shown.
  return (
    <section className="kivo-template-editor" aria-label={template ? `Edit ${template.name}` : 'New template'}>
      {head}
      <div className="kivo-card kivo-template-editor__words">
        <Field label="Name">
          {(control) => (
            <Input
              {...control}
              maxLength={TEMPLATE_LIMITS.nameChars}
              value={draft.name}
              onChange={({ target }) => change({ name: oneLine(target.value) })}
            />
          )}
        </Field>
        <div className="kivo-template-editor__kind">
          <span className="kivo-field__label">Sends as</span>
          <SegmentedControl
            aria-label="Sends as"
            options={[
              { value: 'secure', label: sendsAsLabel('secure') },
              { value: 'regular', label: sendsAsLabel('regular'), disabled: secureOnly },
            ]}
            value={draft.sendsAs}
            // The words of an open panel come along; those that can't be read keep the editor open.
            onChange={(sendsAs) => (!regular || controller.current?.settle()) && change({ sendsAs })}
          />
          {secureOnly && <Hint>{TEMPLATES_COPY.secureOnly}</Hint>}
        </div>
        {regular ? (
          <Field label="Subject">
            {(control) => (
              <Input
                {...control}
                maxLength={TEMPLATE_LIMITS.subjectChars}
                value={draft.subject}
                onChange={({ target }) => change({ subject: oneLine(target.value) })}
              />
            )}
          </Field>
        ) : (
          <Field label="Title on the secure page">
            {(control) => (
              <Input
                {...control}
                maxLength={TEMPLATE_LIMITS.pageTitleChars}
                value={draft.pageTitle}
                onChange={({ target }) => change({ pageTitle: oneLine(target.value) })}
              />
            )}
          </Field>
        )}
      </div>

      {regular ? (
        <EmailEditor
          controllerRef={controller}
          initialSpec={draft.spec}
          draft={{
            key: draftKey,
            saved: saved.spec,
            version,
            more: words.offer,
            isTaken: tookWords,
            onTake: takeDraft,
            // Turns the stored words down and ignores the result, so the draft stays as it is.
            onDiscard: () => words.decide(false),
          }}
          context="template"
          subject={draft.subject.trim() || null}
          fields={fields?.regular}
          onChange={(spec) => change({ spec })}
          onTyped={setTyped}
        />
      ) : (
        <>
          <DraftOffer offers={[words.offer]} onKeep={takeDraft} onDiscard={() => words.decide(false)} />
          <SecureEditor
            text={draft.secureText}
            parsed={parsed}
            fields={secureFields}
            onChange={(secureText) => change({ secureText })}
          />
        </>
      )}

      <footer className="kivo-template-editor__foot">
        {problems.length > 0 && (
          <ul className="kivo-template-editor__problems" role="alert">
            {problems.map((problem) => (
              <li key={problem}>{problem}</li>
            ))}
          </ul>
        )}
        {notice && (
          <div className="kivo-template-editor__notice" data-tone={notice.tone} role="status">
            {notice.text}
            {notice.conflict && template && <LinkButton onClick={() => void reload()}>Reload</LinkButton>}
            {notice.gone && <LinkButton onClick={() => save(true)}>Save yours as a new template</LinkButton>}
          </div>
        )}
        <div className="kivo-template-editor__actions">
          {template && usedIn > 0 && <Hint>{archiveBlockedText(usedIn)}</Hint>}
          {template && usedIn === 0 && !removing && (
            <LinkButton tone="urgent" disabled={!!busy} onClick={() => setRemoving(true)}>
              Remove template
            </LinkButton>
          )}
          {removing && (
            <div className="kivo-template-editor__remove" role="group" aria-label="Remove this template?">
              Remove this template? The team won’t see it any more.
              <Button danger disabled={!!busy} loading={busy === 'archive'} onClick={archive}>
                Remove
              </Button>
              <LinkButton onClick={() => setRemoving(false)}>Keep it</LinkButton>
            </div>
          )}
          <span className="kivo-template-editor__gap" />
          {(!template || dirty) && <Hint>{TEMPLATES_COPY.testSaveFirst}</Hint>}
          <Button disabled={!template || dirty || !!busy} loading={busy === 'test'} onClick={sendTest}>
            Send me a test
          </Button>
          <Button
            type="primary"
            disabled={!!busy || (!!template && !dirty)}
            loading={busy === 'save'}
            onClick={() => save()}
          >
            Save template
          </Button>
        </div>
      </footer>
    </section>
  )
}
