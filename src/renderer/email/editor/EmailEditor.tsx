import './emailEditor.css'
import { useImperativeHandle, useLayoutEffect, useMemo, useState, type ReactNode, type Ref } from 'react'

import { useStore } from '#renderer/data/createStore.ts'
import { onMac } from '#renderer/frame/shell/accelerators.ts'
import { usePracticeLook } from '#renderer/practice/usePracticeLook.ts'
import type { BlockContext, EmailBlock, EmailBlockSpec } from '#shared/email.ts'
import type { EmailPreview, EmailPreviewRequest } from '#shared/emailTemplates.ts'

import { createBlockEditor } from './createBlockEditor.ts'
import { DraftOffer } from './DraftOffer.tsx'
import { EditorCanvas } from './EditorCanvas.tsx'
import type { EditorController } from './editorController.ts'
import { EditorRail } from './EditorRail.tsx'
import { LivePreview } from './LivePreview.tsx'
import { useLocalDraft } from './useLocalDraft.ts'
import { editableSpec, validateEmailBlockSpec, type EmailBlockIssue } from './validateSpec.ts'

export interface EmailEditorProps {
  /** The e-mail to open. Read once: give the editor another `key` to open another one. */
  initialSpec: EmailBlockSpec
  /** What the service has, when the editor opens on words that aren't saved yet. */
  savedSpec?: EmailBlockSpec
  /** Under which unsaved words are kept on this computer. It may change once the e-mail has an id. */
  draftKey: string
  context: BlockContext
  subject: string | null
  /** After every change, with what the service would refuse. */
  onChange: (spec: EmailBlockSpec, issues: EmailBlockIssue[]) => void
  /** Whether an open panel holds words that `onChange` hasn't told of. */
  onTyped?: (typed: boolean) => void
  /** Whether this computer can keep the unsaved words. */
  onKept?: (kept: boolean) => void
  controllerRef?: Ref<EditorController>
  canManageImages?: boolean
  /** The names of the fields that the e-mail may hold; without them the service is asked. */
  fields?: readonly string[] | undefined
  /** In place of the templates' own preview. Must keep its identity. */
  preview?: (request: EmailPreviewRequest) => Promise<EmailPreview>

  /** More words that the page keeps with the e-mail, such as its subject, are offered with it. */
  moreOffered?: boolean
  /** The person has said already that they go on with their draft. */
  takeDraft?: boolean
  /** The person goes on with the draft; `savedAt` is null when only the page's own words were offered. */
  onDraftKept?: (savedAt: string | null) => void
  onDraftDiscarded?: () => void

  isLocked?: (block: EmailBlock) => boolean
  confirmRemoveLocked?: () => Promise<boolean>
  lockedReason?: string
  footer?: ReactNode
  /** Must keep its identity. */
  onSelect?: (block: EmailBlock | null) => void
  railNote?: ReactNode
  railExtra?: ReactNode
}

const mac = onMac()

/** The editor of every e-mail that is made of blocks. Saving is the page's work; until then it keeps a draft. */
export function EmailEditor(props: EmailEditorProps) {
  const { initialSpec, context, subject, controllerRef, onChange, onTyped, onKept } = props
  const look = usePracticeLook()
  const options = {
    context,
    mac,
    isLocked: props.isLocked,
    confirmRemoveLocked: props.confirmRemoveLocked,
    onChange,
  }
  const [editor, setEditor] = useState(() => createBlockEditor(initialSpec, options))
  useLayoutEffect(() => editor.configure(options))

  const { history, issues, typed } = useStore(editor)
  const { spec } = history.present
  useLayoutEffect(() => onTyped?.(typed), [onTyped, typed])

  const draft = useLocalDraft({
    draftKey: props.draftKey,
    saved: props.savedSpec ?? initialSpec,
    read: editor.unfinished,
    accept: editableSpec,
    onOffer: () => props.takeDraft && keepDraft(),
  })
  const { markSaved, drop, isKept } = draft
  useLayoutEffect(() => onKept?.(isKept), [onKept, isKept])
  useImperativeHandle(controllerRef, () => ({ ...editor.controller, markSaved, dropDraft: drop }), [
    editor,
    markSaved,
    drop,
  ])

  function keepDraft() {
    const offer = draft.decide(true)
    props.onDraftKept?.(offer?.savedAt ?? null)
    if (!offer) return
    // What was written while the offer stood can then be brought back.
    if (spec !== initialSpec || typed) return editor.controller.replaceSpec(offer.content)
    setEditor(createBlockEditor(offer.content, options))
    onChange(offer.content, validateEmailBlockSpec(offer.content, context))
  }
  function discardDraft() {
    draft.decide(false)
    props.onDraftDiscarded?.()
  }

  return (
    <div className="kivo-email-editor">
      {(draft.offer || props.moreOffered) && <DraftOffer onKeep={keepDraft} onDiscard={discardDraft} />}
      <div className="kivo-email-editor__columns">
        <EditorRail
          style={spec.style}
          context={context}
          controller={editor.controller}
          practiceColor={look.color}
          fields={props.fields}
          note={props.railNote}
          extra={props.railExtra}
        />
        <EditorCanvas
          editor={editor}
          context={context}
          mac={mac}
          look={look}
          canManageImages={props.canManageImages ?? false}
          lockedReason={props.lockedReason}
          footer={props.footer}
          onSelect={props.onSelect}
        />
        <LastValidPreview
          spec={spec}
          valid={issues.length === 0}
          subject={subject}
          preview={props.preview}
          isKept={isKept}
        />
      </div>
    </div>
  )
}

interface LastValidPreviewProps {
  spec: EmailBlockSpec
  valid: boolean
  subject: string | null
  preview: EmailEditorProps['preview']
  isKept: boolean
}

/** The service refuses an unfinished e-mail, so the last finished one stays in view. */
function LastValidPreview({ spec, valid, subject, preview, isKept }: LastValidPreviewProps) {
  const [shown, setShown] = useState(spec)
  if (valid && shown !== spec) setShown(spec)
  const content = useMemo(() => ({ spec: shown, subject }), [shown, subject])
  return <LivePreview content={content} preview={preview} isKept={isKept} />
}
