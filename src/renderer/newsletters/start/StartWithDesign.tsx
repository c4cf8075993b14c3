/*
 * Starts a new newsletter from one of three sources: a ready-made design, one of the practice's
 * saved templates, or a blank page. The ready-made designs load for the chosen word set, and
 * picking one only marks it until "Use this design" or the list's own start action runs. Each way
 * of starting ends in the same `start.run`, so they share one busy flag, and a success leads on to
 * the new draft. The templates section below keeps its own loading, renaming and deleting, and
 * hands only the used template back up.
 */
import { Switch } from 'antd'

import './startWithDesign.css'
import { useState } from 'react'

import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { NEWSLETTERS_PATH } from '#renderer/newsletters/addresses.ts'
import { useNewsletterDesigns } from '#renderer/newsletters/useNewsletters.ts'
import { otherWordsOff } from '#renderer/newsletters/wordSets.ts'
import type { NewsletterDesign, NewsletterTemplate, WordSet } from '#shared/newsletters/newsletters.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { Page } from '#ui/page/Page.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { useToast } from '#ui/useToast.ts'

import { DesignList } from './DesignList.tsx'
import { RenameTemplateDialog } from './RenameTemplateDialog.tsx'
import { useStartDraft } from './useStartDraft.ts'
import { reloadTemplates, useTemplates } from './useTemplates.ts'

/**
 * Shown when the templates have loaded and there are none; loading and failure are left to
 * `Loaded`.
 */
const TEMPLATES_EMPTY_TEXT = 'Save a newsletter as a template, and it waits here for next time.'

interface StartWithDesignProps extends Pick<ShellProps, 'onNavigate'> {
  /** The lists that the newsletter goes to. */
  preselect: readonly string[]
  /**
   * The id of a design to mark at the outset; undefined leaves nothing marked.
   */
  design: string | undefined
  onImport: () => void
}

export function StartWithDesign({ preselect, design, onNavigate, onImport }: StartWithDesignProps) {
  // Undefined until the person touches the switch. Until then the switch follows the practice's
  // own word set, so it needn't wait for an effect to copy that value in.
  const [wordSet, setWordSet] = useState<WordSet | undefined>()
  // The prop only seeds this state. A later change of `design` while the page stays open doesn't
  // move the mark.
  const [selected, setSelected] = useState(design)
  // Loaded without a word set, so it keeps telling which words are the practice's own after the
  // switch has moved. Turning home care off needs that: own words of 'home_care', or none known
  // yet, lead to 'general', and any other own set is returned to as it is.
  const own = useNewsletterDesigns()
  // Until the switch is touched this has the same query key as `own`; afterwards each word set has
  // a key of its own.
  const designs = useNewsletterDesigns(wordSet)
  const start = useStartDraft(preselect, onNavigate)
  // Looked up among the designs that are loaded now, not remembered as an object. The mark
  // therefore survives a change of words if the new set has the same id, and the button stays
  // disabled while the designs load or when the id isn't among them.
  const chosen = designs.data?.designs.find(({ design_id }) => design_id === selected)

  // The word set comes from the design itself, not from the switch, and the key is left out
  // altogether when the design has none. The name goes along to become the newsletter's name.
  const startFrom = ({ design_id: id, word_set, name }: NewsletterDesign) =>
    start.run({ type: 'kivo_design', id, ...(wordSet && { word_set }) }, name)
  // The empty name makes `draftNameFor` fall back to 'New newsletter'.
  const startBlank = () => start.run({ type: 'blank' }, '')

  return (
    <Page
      header={
        <Toolbar
          title="Start with a design"
          subtitle="Each one already has your logo, colour and words for your kind of practice. Change anything you like."
          actions={
            <>
              <ActionButton onClick={() => onNavigate(NEWSLETTERS_PATH)}>Cancel</ActionButton>
              <ActionButton look="filled" disabled={!chosen || start.busy} onClick={() => chosen && startFrom(chosen)}>
                {start.busy ? 'Starting…' : 'Use this design'}
              </ActionButton>
            </>
          }
        />
      }
    >
      <section aria-label="Ready-made designs">
        <header className="kivo-start-with-design__head">
          <h2 className="kivo-text-heading">Designs</h2>
          <label>
            Use home care words
            <Switch
              size="small"
              disabled={!designs.data}
              checked={(wordSet ?? own.data?.word_set) === 'home_care'}
              onChange={(on) => setWordSet(on ? 'home_care' : otherWordsOff(own.data?.word_set))}
            />
          </label>
        </header>
        {designs.data && (
          <DesignList designs={designs.data.designs} selected={selected} onPick={setSelected} onStart={startFrom} />
        )}
        {designs.loading && (
          <div className="kivo-card">
            <SkeletonList rows={2} label="Loading designs" />
          </div>
        )}
        {designs.failed && (
          <p role="alert">
            The designs didn’t load.{' '}
            <LinkButton disabled={start.busy} onClick={startBlank}>
              Start blank instead
            </LinkButton>
          </p>
        )}
      </section>
      <MyTemplates
        busy={start.busy}
        onUse={({ id, name, origin }) =>
          start.run({ type: origin === 'imported' ? 'imported' : 'my_template', id }, name)
        }
      />
      <footer className="kivo-start-with-design__foot">
        <LinkButton onClick={onImport}>Import a design</LinkButton>
        <LinkButton disabled={start.busy} onClick={startBlank}>
          Start blank
        </LinkButton>
      </footer>
    </Page>
  )
}

interface MyTemplatesProps {
  /**
   * True while any start is under way, including one from a design above. It holds back only
   * "Use"; renaming and deleting stay possible.
   */
  busy: boolean
  onUse: (template: NewsletterTemplate) => void
}

function MyTemplates({ busy, onUse }: MyTemplatesProps) {
  const templates = useTemplates()
  const confirm = useConfirm()
  const toast = useToast()
  // The template whose rename dialog is open, or null for none. The dialog is mounted only while
  // this is set, so each opening begins afresh.
  const [renaming, setRenaming] = useState<NewsletterTemplate | null>(null)

  // Asks first, and does the deleting inside the confirmation's `run`, so that a failure belongs
  // to the question that is still being answered.
  async function remove({ id, version, name }: NewsletterTemplate) {
    const removed = await confirm({
      title: `Delete “${name}”?`,
      text: 'It goes from My templates for every owner and admin. Newsletters made from it stay as they are.',
      confirmLabel: 'Delete',
      cancelLabel: 'Keep it',
      danger: true,
      run: async () => {
        // Sends the version from the row that the person pressed, together with the id.
        const answer = await window.kivo.newsletters.deleteTemplate(id, version)
        // Reloads before looking at the answer, so a refusal refreshes the list too. If the row
        // was out of date, the person then sees the templates as they are now. Throwing first
        // would leave the old rows in place.
        await reloadTemplates()
        if (!answer.ok) throw new Error(answer.error)
      },
    })
    // Reached without a deletion when the person keeps the template, hence the check before the
    // toast.
    if (removed) toast.success('Template deleted')
  }

  return (
    <section aria-label="My templates">
      <h2 className="kivo-text-heading">My templates</h2>
      <Loaded
        from={templates}
        what="templates"
        placeholder={
          <div className="kivo-card">
            <SkeletonList rows={2} label="Loading your templates" />
          </div>
        }
      >
        {(rows) =>
          rows.length === 0 ? (
            <p className="kivo-text-quiet">{TEMPLATES_EMPTY_TEXT}</p>
          ) : (
            <ul className="kivo-card kivo-start-with-design__templates" aria-label="My templates">
              {rows.map((template) => (
                <li key={template.id}>
                  <span>{template.name}</span>
                  <LinkButton label={`Use ${template.name}`} disabled={busy} onClick={() => onUse(template)}>
                    Use
                  </LinkButton>
                  <LinkButton label={`Rename ${template.name}`} onClick={() => setRenaming(template)}>
                    Rename
                  </LinkButton>
                  <LinkButton label={`Delete ${template.name}`} tone="urgent" onClick={() => void remove(template)}>
                    Delete
                  </LinkButton>
                </li>
              ))}
            </ul>
          )
        }
      </Loaded>
      {renaming && (
        <RenameTemplateDialog
          template={renaming}
          templates={templates.data ?? []}
          onClose={() => setRenaming(null)}
          onRenamed={() => {
            // Clearing the state unmounts the dialog; the toast lives in this section and so isn't
            // lost with it.
            setRenaming(null)
            toast.success('Template renamed')
          }}
        />
      )}
    </section>
  )
}
