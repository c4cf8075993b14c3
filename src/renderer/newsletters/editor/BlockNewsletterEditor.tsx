/*
 * Edits the blocks of one newsletter and saves them as the person works. `EmailEditor` reports
 * changes to the saver, which sends them with the version they build on; `controller` reaches back
 * into the editor to settle open panels and to mark words as saved. Each preview also brings the
 * footer shown below the blocks. In a conflict the saver gets no further changes, and the person
 * goes on through `reopen`.
 */
import { useCallback, useRef, useState } from 'react'

import './blockNewsletter.css'
import type { EditorController } from '#renderer/email/editor/editorController.ts'
import { EmailEditor } from '#renderer/email/editor/EmailEditor.tsx'
import { validateEmailBlockSpec } from '#renderer/email/editor/validateSpec.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { NEWSLETTERS_PATH } from '#renderer/newsletters/addresses.ts'
import { NOT_SENT_YET } from '#renderer/newsletters/page/newsletterRows.ts'
import { SaveTemplateDialog } from '#renderer/newsletters/start/SaveTemplateDialog.tsx'
import type { EmailBlockSpec } from '#shared/email/email.ts'
import type { EmailPreviewRequest } from '#shared/email/emailTemplates.ts'
import { isExclusionLine } from '#shared/newsletters/exclusionLine.ts'
import type { FooterView, NewsletterDraft } from '#shared/newsletters/newsletters.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { beforeLeaving, useBeforeLeaving } from '#ui/beforeLeaving.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { CrumbPage } from '#ui/page/CrumbPage.tsx'
import { useToast } from '#ui/useToast.ts'

import { LockedFooter } from './LockedFooter.tsx'
import {
  blankNewsletterSpec,
  EXCLUSION_CONFIRM_TITLE,
  EXCLUSION_KEEP,
  EXCLUSION_RAIL_NOTE,
  EXCLUSION_REASON,
  EXCLUSION_REMOVE,
  MEDICARE_MEDICAID_NOTE,
  NEWSLETTER_FIELDS,
  NEWSLETTER_RAIL_NOTE,
  newsletterDraftKey,
} from './newsletterWords.ts'
import { RuleNotes } from './RuleNotes.tsx'
import { useSafeConfirm } from './SafeConfirm.tsx'
import { goneOutText, saveText } from './saveState.ts'
import { useNewsletterSaver } from './useNewsletterSaver.ts'
import { WordsSwitch } from './WordsSwitch.tsx'

interface BlockNewsletterEditorProps extends Pick<ShellProps, 'onNavigate'> {
  draft: NewsletterDraft
  onSaved: (spec: EmailBlockSpec, version: number) => void
  /** Reads the newsletter anew. */
  onReopen: () => void
}

export function BlockNewsletterEditor({ draft, onSaved, onReopen, onNavigate }: BlockNewsletterEditorProps) {
  const { id, name } = draft
  const toast = useToast()
  const { ask, dialog } = useSafeConfirm()
  const controller = useRef<EditorController>(null)
  const [isKept, setIsKept] = useState(true)
  // Changes only how 'saved' is shown: the subtitle then says 'editing'. A failure, a conflict or
  // being offline still shows as it is.
  const [typed, setTyped] = useState(false)
  // The words as they were when the button was pressed. Being set is also what keeps the template
  // dialog open.
  const [template, setTemplate] = useState<EmailBlockSpec | null>(null)
  const draftKey = newsletterDraftKey(id)

  const saver = useNewsletterSaver<EmailBlockSpec | null>({
    key: `newsletter:${id}`,
    saved: draft.spec,
    isKeptHere: isKept,
    version: draft.version,
    problem: (spec) => (validateEmailBlockSpec(spec, 'newsletter').length > 0 ? 'unfinished' : null),
    // Without a spec there is nothing to send, and that counts as a success. A refusal is returned
    // before anything is marked as saved, so the kept draft isn't cleared and `onSaved` doesn't
    // run. After a success, `onSaved` passes the new version up together with the words it belongs
    // to.
    save: async (spec, version = draft.version) => {
      if (!spec) return { ok: true }
      const result = await window.kivo.newsletters.save(id, version, spec)
      if (!result.ok) return result
      // If the editor is gone by the time the answer comes, nobody is left to mark the words as
      // saved, so the kept draft is cleared directly. A failure to clear it is ignored: the
      // newsletter itself has been saved by then.
      if (controller.current) controller.current.markSaved(spec)
      else void window.kivo.emailDrafts.clear(draftKey).catch(() => {})
      onSaved(spec, result.version)
      return result
    },
    // Throws on a refusal, where `save` returns it: the result here has room only for a value and
    // its version.
    read: async () => {
      const answer = await window.kivo.newsletters.get(id)
      if (!answer.ok) throw new Error(answer.error)
      return { value: answer.newsletter.spec, version: answer.newsletter.version }
    },
    // Settling comes before the check for a conflict, so that words still in an open panel are
    // taken in before the saver's copy is discarded.
    onLeaving: (left) => {
      controller.current?.settle()
      // The next opening starts from the colleague's words, and offers these.
      if (left === 'conflict') saver.discard()
    },
  })
  // Before a lock or a sign-out, the words of an open panel are saved too.
  useBeforeLeaving(() => controller.current?.settle() && saver.flush())
  // Fixed at the first render. `saver.value` moves with the edits, and the words that the editor
  // starts from must not move along. Words that the saver already holds win over a blank
  // newsletter.
  const [initialSpec] = useState(() => saver.value ?? blankNewsletterSpec())
  // These do follow the edits, so `WordsSwitch` works with the present words and not with those
  // from the start.
  const words = saver.value ?? initialSpec
  // A newsletter without words has nothing saved.
  const state = saver.state === 'saved' && !saver.value ? 'editing' : saver.state

  // Three cases: no view and no failure before the first preview has answered, a view once one
  // came, and `failed` with or without an older view.
  const [footer, setFooter] = useState<{ view: FooterView | null; failed: boolean }>({ view: null, failed: false })
  // One request serves both the editor's preview and the footer. The function stays the same as
  // long as `id` does, so renders caused by typing don't hand the editor a new one.
  const preview = useCallback(
    async (request: EmailPreviewRequest) => {
      try {
        const made = await window.kivo.newsletters.preview(id, request)
        // An answer without a footer counts as failed and also removes the footer shown so far.
        setFooter({ view: made.footer, failed: !made.footer })
        return made
      } catch (error) {
        // Unlike an answer without a footer, a failed request leaves the last one in place. The
        // error is thrown on, since the editor asked for the preview and has to learn that none
        // came.
        setFooter(({ view }) => ({ view, failed: true }))
        throw error
      }
    },
    [id],
  )
  async function reopen() {
    // Stores the person's own words, so that they are offered with the colleague's.
    await beforeLeaving()
    // Must wait for the line above, or the words would be dropped before they are stored. It also
    // has to precede `onReopen`, so that the saver no longer holds the old words when the
    // newsletter is read anew.
    saver.discard()
    onReopen()
  }

  return (
    <CrumbPage
      crumb="Newsletters"
      onBack={() => onNavigate(NEWSLETTERS_PATH)}
      title={name || 'Newsletter'}
      subtitle={<span role="status">{saveText(typed && state === 'saved' ? 'editing' : state, isKept)}</span>}
      actions={
        <>
          {(state === 'failed' || state === 'offline') && (
            <ActionButton onClick={() => void saver.flush()}>Try again</ActionButton>
          )}
          {state === 'conflict' && <ActionButton onClick={() => void reopen()}>Reopen</ActionButton>}
          <ActionButton onClick={() => setTemplate(controller.current?.settle() ?? null)}>
            Save as my template
          </ActionButton>
        </>
      }
    >
      <p className="kivo-block-newsletter__note">{goneOutText(draft.status) ?? NOT_SENT_YET}</p>
      {(state === 'failed' || state === 'conflict') && saver.failure?.kind === 'refused' && (
        <ErrorLine>{saver.failure.text}</ErrorLine>
      )}
      <EmailEditor
        controllerRef={controller}
        initialSpec={initialSpec}
        draft={{ key: draftKey, saved: draft.spec ?? initialSpec, version: draft.version, onKept: setIsKept }}
        context="newsletter"
        subject={draft.subject || null}
        fields={NEWSLETTER_FIELDS}
        preview={preview}
        locked={{
          includes: isExclusionLine,
          reason: EXCLUSION_REASON,
          // `safe` labels the choice that keeps the exclusion line, and `risky` the one that
          // removes it.
          confirmRemove: () =>
            ask({
              title: EXCLUSION_CONFIRM_TITLE,
              text: MEDICARE_MEDICAID_NOTE,
              safe: EXCLUSION_KEEP,
              risky: EXCLUSION_REMOVE,
            }),
        }}
        footer={
          <LockedFooter
            footer={footer.view}
            failed={footer.failed}
            onAddAddress={() => onNavigate('/settings?tab=practice-details&focus=mailing_address')}
          />
        }
        onTyped={setTyped}
        onChange={(spec) => {
          // During a conflict the edits stay in the editor: they build on a version that is no
          // longer the newest. `reopen` is the way out.
          if (state !== 'conflict') saver.change(spec)
        }}
        railNote={NEWSLETTER_RAIL_NOTE}
        railExtra={(selected) => (
          <RuleNotes>
            {draft.designId && (
              <WordsSwitch designId={draft.designId} words={words} controller={controller} ask={ask} />
            )}
            {selected && isExclusionLine(selected) && <p role="note">{EXCLUSION_RAIL_NOTE}</p>}
          </RuleNotes>
        )}
      />
      {dialog}
      {template && (
        <SaveTemplateDialog
          source={{ spec: template }}
          defaultName={name}
          onClose={() => setTemplate(null)}
          onSaved={(how) => {
            // Closes the dialog, as `onClose` does, before the toast says whether a template was
            // replaced or a new one saved.
            setTemplate(null)
            toast.success(how === 'replaced' ? 'Template replaced' : 'Saved to My templates')
          }}
        />
      )}
    </CrumbPage>
  )
}
