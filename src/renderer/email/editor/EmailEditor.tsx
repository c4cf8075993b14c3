import './emailEditor.css'
import { useImperativeHandle, useLayoutEffect, useMemo, useState, type ReactNode, type Ref } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { onMac } from '#renderer/frame/shell/accelerators.ts'
import { usePracticeLook } from '#renderer/practice/usePracticeLook.ts'
import type { BlockContext, EmailBlock, EmailBlockSpec } from '#shared/email/email.ts'
import type { EmailPreview, EmailPreviewRequest } from '#shared/email/emailTemplates.ts'

import { createBlockEditor, type LockedBlocks } from './createBlockEditor.ts'
import { DraftOffer } from './DraftOffer.tsx'
import { EditorCanvas } from './EditorCanvas.tsx'
import type { EditorController } from './editorController.ts'
import { EditorRail } from './EditorRail.tsx'
import { LivePreview } from './LivePreview.tsx'
import { useLocalDraft, type Offer } from './useLocalDraft.ts'
import { editableSpec, validateEmailBlockSpec, type EmailBlockIssue } from './validateSpec.ts'

/** The unsaved words, which this computer keeps and offers when the e-mail is next opened. */
export interface KeptDraft {
  /** Under which they are kept. It may change once the e-mail has an id. */
  key: string
  /** What the service has. */
  saved: EmailBlockSpec
  version: number
  /** Whether this computer can keep them. */
  onKept?: (kept: boolean) => void
  /** More words that the page keeps with the e-mail, such as its subject, are offered with it. */
  more?: Pick<Offer, 'isBehind'> | null
  /** The person has said already that they go on with their draft. */
  isTaken?: boolean
  /** The person goes on with the draft. */
  onTake?: () => void
  onDiscard?: () => void
}

export interface EmailEditorProps {
  /** The e-mail to open. Read once: give the editor another `key` to open another one. */
  initialSpec: EmailBlockSpec
  draft: KeptDraft
  context: BlockContext
  subject: string | null
  /** After every change, with what the service would refuse. */
  onChange: (spec: EmailBlockSpec, issues: EmailBlockIssue[]) => void
  /** Whether an open panel holds words that `onChange` hasn't told of. */
  onTyped?: (typed: boolean) => void
  controllerRef?: Ref<EditorController>
  /** The names of the fields that the e-mail may hold; without them the service is asked. */
  fields?: readonly string[] | undefined
  /** In place of the templates' own preview. Must keep its identity. */
  preview?: (request: EmailPreviewRequest) => Promise<EmailPreview>
  locked?: LockedBlocks
  /** In place of the note about the footer that the service adds. */
  footer?: ReactNode
  /** In place of the privacy note below the tools. */
  railNote?: ReactNode
  /** Further tools, which may depend on the selected block. */
  railExtra?: (selected: EmailBlock | null) => ReactNode
}

const mac = onMac()

/** The editor of every e-mail that is made of blocks. Saving is the page's work; until then it keeps a draft. */
export function EmailEditor(props: EmailEditorProps) {
  const { initialSpec, draft, context, subject, locked, controllerRef, onChange, onTyped } = props
  const { onKept } = draft
  const look = usePracticeLook()
  const options = { context, mac, locked, onChange }
  const [editor, setEditor] = useState(() => createBlockEditor(initialSpec, options))
  useLayoutEffect(() => editor.configure(options))

  const { history, issues, typed, selected } = useStore(editor)
  const { spec, keys } = history.present
  useLayoutEffect(() => onTyped?.(typed), [onTyped, typed])

  const { offer, decide, markSaved, drop, isKept } = useLocalDraft({
    draftKey: draft.key,
    saved: draft.saved,
    version: draft.version,
    read: editor.unfinished,
    accept: editableSpec,
    onOffer: () => draft.isTaken && takeDraft(),
  })
  useLayoutEffect(() => onKept?.(isKept), [onKept, isKept])
  useImperativeHandle(controllerRef, () => ({ ...editor.controller, markSaved, dropDraft: drop }), [
    editor,
    markSaved,
    drop,
  ])

  function takeDraft() {
    const taken = decide(true)
    draft.onTake?.()
    if (!taken) return
    // What was written while the offer stood can then be brought back.
    if (spec !== initialSpec || typed) return editor.controller.replaceSpec(taken.content)
    setEditor(createBlockEditor(taken.content, options))
    onChange(taken.content, validateEmailBlockSpec(taken.content, context))
  }
  function discardDraft() {
    decide(false)
    draft.onDiscard?.()
  }

  return (
    <div className="kivo-email-editor">
      <DraftOffer offers={[offer, draft.more]} onKeep={takeDraft} onDiscard={discardDraft} />
      <div className="kivo-email-editor__columns">
        <EditorRail
          style={spec.style}
          context={context}
          controller={editor.controller}
          practiceColor={look.color}
          fields={props.fields}
          note={props.railNote}
          extra={props.railExtra?.(spec.blocks[keys.indexOf(selected ?? '')] ?? null)}
        />
        <EditorCanvas editor={editor} context={context} mac={mac} look={look} footer={props.footer} />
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
