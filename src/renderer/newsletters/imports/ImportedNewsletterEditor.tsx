/*
 * Edits the words and images of a newsletter made from an imported design. The outer component
 * loads the design and hands it to ReadyImported, which mounts only once it is there, so its state
 * can start from it. Word changes go through the newsletter saver and, once stored, up to the
 * parent with their new version. Image changes take another path: the dialog returns a whole
 * design, which replaces the local one and so updates the preview. The preview keeps the starting
 * words, whatever is typed.
 */
import { Input } from 'antd'

import './importedNewsletter.css'
import { useEffect, useMemo, useRef, useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { NEWSLETTERS_PATH } from '#renderer/newsletters/addresses.ts'
import { FooterSection } from '#renderer/newsletters/editor/LockedFooter.tsx'
import { NEWSLETTER_RAIL_NOTE } from '#renderer/newsletters/editor/newsletterWords.ts'
import { NotOpened, Opening } from '#renderer/newsletters/editor/NotOpened.tsx'
import { goneOutText, type SaveState } from '#renderer/newsletters/editor/saveState.ts'
import { useNewsletterSaver } from '#renderer/newsletters/editor/useNewsletterSaver.ts'
import { ForeignHtmlFrame } from '#renderer/newsletters/ForeignHtmlFrame.tsx'
import { NOT_SENT_YET } from '#renderer/newsletters/page/newsletterRows.ts'
import { IMPORTED_VALUE_MAX, type ImportedDesign, type ImportField } from '#shared/newsletters/designImports.ts'
import type { NewsletterDraft } from '#shared/newsletters/newsletters.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { Field, Fields } from '#ui/Field.tsx'
import { ImageIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { CrumbPage } from '#ui/page/CrumbPage.tsx'
import { useMounted } from '#ui/useMounted.ts'

import { fieldLabel, fieldValues, imagesOf, wordsOf } from './importedFields.ts'
import { ReplaceImageDialog } from './ReplaceImageDialog.tsx'

/**
 * Separate from the texts in saveState.ts, which promise a copy on this computer. Here the unsaved
 * words exist only on this screen, so the texts ask the user to stay.
 */
const IMPORTED_SAVE_TEXT: Record<SaveState, string> = {
  saved: 'Saved',
  editing: 'Editing',
  saving: 'Saving…',
  failed: 'Couldn’t save. Try again before you leave.',
  offline: 'Offline. Your changes save when you’re back; stay on this screen.',
  conflict: 'Someone else changed it. Reopen it to see their words.',
}

interface ImportedNewsletterEditorProps extends Pick<ShellProps, 'onNavigate'> {
  draft: NewsletterDraft
  /**
   * Never null here: NewsletterEditor handles a newsletter without content before it gets this
   * far.
   */
  content: NonNullable<NewsletterDraft['importedContent']>
  focusImages: boolean
  /**
   * Gets the full set of values, not just the changed one, with the version the service gave back.
   */
  onSaved: (values: Record<string, string>, version: number) => void
  /** Reads the newsletter anew. */
  onReopen: () => void
}

export function ImportedNewsletterEditor(props: ImportedNewsletterEditorProps) {
  const { draft, content, onNavigate, onReopen } = props
  // One id per mount. The parent changes this component's key on reopening, which brings a new id
  // and so a new read of the design.
  const [opening] = useState(() => crypto.randomUUID())
  const load = useLoad({
    key: ['newsletters', 'design', content.templateId, opening],
    load: () => window.kivo.designImports.get(content.templateId),
  })
  const title = draft.name || 'Newsletter'
  const leave = () => onNavigate(NEWSLETTERS_PATH)
  if (load.loading) return <Opening title={title} />
  if (!load.data?.ok) {
    // Retry goes to the parent's reopen, so the newsletter is read again along with its design.
    return (
      <NotOpened
        title={title}
        heading="This design didn’t open"
        text={load.data?.error ?? 'The design didn’t open. Try again.'}
        onRetry={onReopen}
        onBack={leave}
      />
    )
  }
  return <ReadyImported {...props} loaded={load.data.design} />
}

function ReadyImported({
  draft,
  content,
  loaded,
  focusImages,
  onSaved,
  onReopen,
  onNavigate,
}: ImportedNewsletterEditorProps & { loaded: ImportedDesign }) {
  const { id } = draft
  const { templateId } = content
  const confirm = useConfirm()
  const isMounted = useMounted()
  // Starts as the loaded design and moves on with each replaced image. The saver below keeps
  // working from `loaded`, so a new image doesn't change what counts as saved.
  const [design, setDesign] = useState(loaded)
  const areas = wordsOf(design)
  // Memoized so that it stays the same object until the design or the stored values change, rather
  // than a new one on each keystroke.
  const saved = useMemo(() => fieldValues(wordsOf(loaded), content.values), [loaded, content.values])

  const saver = useNewsletterSaver({
    key: `newsletter:${id}`,
    saved,
    version: draft.version,
    // The default is the version of the draft as last passed down, used when the saver gives none.
    save: async (values, version = draft.version) => {
      const result = await window.kivo.designImports.saveNewsletterValues(id, version, templateId, values)
      // Only a stored save moves the parent's version on. A refusal goes back unchanged for the
      // saver to turn into a state.
      if (result.ok) onSaved(values, result.version)
      return result
    },
    // Called for what the service holds now, as a conflict needs. It has no way to return a
    // refusal, so it throws the message instead. If the imported content has gone, the values are
    // built from an empty set.
    read: async () => {
      const answer = await window.kivo.newsletters.get(id)
      if (!answer.ok) throw new Error(answer.error)
      const { importedContent, version } = answer.newsletter
      return { value: fieldValues(wordsOf(loaded), importedContent?.values ?? {}), version }
    },
  })
  const { state, value: values, failure } = saver
  // Offline counts as well, so "Try again" is offered in both cases.
  const failed = state === 'failed' || state === 'offline'

  /** Stays while the last words aren't stored: nothing keeps them on this computer. */
  async function leaveFor(path: string) {
    // A flush that gives false keeps the user here. The mounted check matters because the screen
    // may have gone during the wait, and a late call would pull the user away from wherever they
    // are.
    if ((await saver.flush()) && isMounted()) onNavigate(path)
  }
  async function reopen() {
    const mayGo = await confirm({
      title: 'Show their words?',
      text: 'They replace what you wrote since. Copy it first if you need it.',
      confirmLabel: 'Reopen',
    })
    if (!mayGo) return
    // Must come before onReopen: that unmounts this editor, and a leaving screen sends its last
    // words. Without the discard, the words the user just gave up could still go out.
    saver.discard()
    onReopen()
  }

  // Text only for the statuses sending and sent. In the subtitle, a refusal's own text comes
  // first, then this, then the save state: a sent newsletter in state saved shows this, not
  // "Saved".
  const goneOut = goneOutText(draft.status)
  return (
    <CrumbPage
      crumb="Newsletters"
      onBack={() => void leaveFor(NEWSLETTERS_PATH)}
      title={draft.name || 'Newsletter'}
      subtitle={
        <span role="status">
          {((failed || state === 'conflict') && failure?.kind === 'refused' && failure.text) ||
            (goneOut ?? IMPORTED_SAVE_TEXT[state])}
        </span>
      }
      actions={
        <>
          {failed && <ActionButton onClick={() => void saver.flush()}>Try again</ActionButton>}
          {state === 'conflict' && <ActionButton onClick={() => void reopen()}>Reopen</ActionButton>}
        </>
      }
    >
      <div className="kivo-imported-newsletter">
        <aside className="kivo-imported-newsletter__rail" aria-label="Editable parts">
          <p className="kivo-text-quiet">{NOT_SENT_YET}</p>
          <p className="kivo-text-quiet">{NEWSLETTER_RAIL_NOTE}</p>
          {areas.length === 0 && <p>This design has no editable areas. It’s sent as it is.</p>}
          <Fields>
            {areas.map((area) => (
              <FieldInput
                key={area.name}
                area={area}
                value={values[area.name] ?? ''}
                onChange={(text) => saver.change({ ...values, [area.name]: text })}
              />
            ))}
          </Fields>
          {imagesOf(design).length > 0 && (
            <DesignImages design={design} focusFirst={focusImages} onReplaced={setDesign} />
          )}
          <FooterSection why="Kivo adds the footer where the design asks for it, or at the bottom, when it’s sent. It can’t be changed or removed." />
        </aside>
        <section aria-label="Preview">
          <p className="kivo-text-quiet">
            The design as Kivo cleaned it, with its starting words. Your words go into it when it’s sent.
          </p>
          <ForeignHtmlFrame
            className="kivo-imported-newsletter__frame"
            html={design.html}
            title="The imported design"
          />
        </section>
      </div>
    </CrumbPage>
  )
}

interface FieldInputProps {
  area: ImportField
  value: string
  onChange: (text: string) => void
}

/**
 * Link words get a single-line input, since a link's text has no use for line breaks; other areas
 * get a text area that grows from 2 to 10 rows.
 */
function FieldInput({ area: { name, kind }, value, onChange }: FieldInputProps) {
  const isLink = kind === 'link_text'
  return (
    <Field label={`${fieldLabel(name)}${isLink ? ' (link words)' : ''}`}>
      {(control) => {
        // Shared by both inputs, so the label wiring and the length limit can't differ between
        // them.
        const input = { ...control, value, maxLength: IMPORTED_VALUE_MAX }
        return isLink ? (
          <Input {...input} onChange={({ target }) => onChange(target.value)} />
        ) : (
          <Input.TextArea
            {...input}
            autoSize={{ minRows: 2, maxRows: 10 }}
            onChange={({ target }) => onChange(target.value)}
          />
        )
      }}
    </Field>
  )
}

interface DesignImagesProps {
  design: ImportedDesign
  /** Opens with the first image that lacks a description. */
  focusFirst: boolean
  onReplaced: (design: ImportedDesign) => void
}

function DesignImages({ design, focusFirst, onReplaced }: DesignImagesProps) {
  const images = imagesOf(design)
  // Worked out once, on mount, so later changes don't open the dialog again. Blank counts as
  // missing: with alt texts "Logo", " " and "", the second image opens. If all have one, or
  // focusFirst is false, this is null and no dialog shows.
  const [replacing, setReplacing] = useState<ImportField | null>(
    () => (focusFirst && images.find(({ default: alt }) => !alt.trim())) || null,
  )
  const [status, setStatus] = useState('')
  const section = useRef<HTMLElement>(null)
  // Moves the focus to the section, which script can reach through its tabIndex of -1 without
  // adding a tab stop.
  useEffect(() => {
    if (focusFirst) section.current?.focus()
  }, [focusFirst])

  return (
    <section ref={section} className="kivo-imported-newsletter__images" tabIndex={-1} aria-label="Images">
      <h3 className="kivo-text-heading">Images</h3>
      <ul>
        {images.map((image) => (
          <li key={image.name}>
            <ImageIcon size={16} />
            <span>
              {fieldLabel(image.name)}
              <small>{image.default.trim() ? `Alt text: ${image.default}` : 'No alt text yet'}</small>
            </span>
            <LinkButton
              label={`Replace image: ${fieldLabel(image.name)}`}
              onClick={() => {
                // Emptied first, so that replacing the same image twice changes the status text
                // again and can be announced again.
                setStatus('')
                setReplacing(image)
              }}
            >
              Replace image
            </LinkButton>
          </li>
        ))}
      </ul>
      <p className="kivo-text-quiet">
        Images come from your image library on Kivo. Anyone with the link can see them, so never use one about a client.
      </p>
      <p role="status">{status}</p>
      {replacing && (
        <ReplaceImageDialog
          design={design}
          area={replacing}
          onClose={() => setReplacing(null)}
          onReplaced={(next) => {
            // Hands the design up so that the list and the preview both follow it. The message can
            // still name the image after the reset, because `replacing` keeps this render's value.
            onReplaced(next)
            setReplacing(null)
            setStatus(`${fieldLabel(replacing.name)} replaced. The preview shows the new image.`)
          }}
        />
      )}
    </section>
  )
}
