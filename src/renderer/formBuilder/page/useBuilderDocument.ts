import { useMemo, useRef, useState } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import { countChanges, type BuilderDocument } from '#renderer/formspec/edit/builderDocument.ts'
import { historyOf, pushHistory, redo, undo, type EditHistory } from '#shared/values/editHistory.ts'
import { useToast } from '#ui/useToast.ts'

import type { OpenedForm } from './openForm.ts'

const SAVE_AFTER_MS = 500

interface Draft {
  doc: BuilderDocument
  /** The published version that it began from. */
  version: number | undefined
}

export type SaveState = 'idle' | 'saving' | 'failed'

/** By form: one's own changes that gave way to a colleague's version. The screen may lock before Undo is pressed. */
const replaced = createStore<Readonly<Record<string, BuilderDocument>>>({})
const forgetReplaced = (formId: string) => replaced.set(({ [formId]: _gone, ...others }) => others)

/** The document being edited, its history, and its draft on this computer, which holds whatever isn't published. */
export function useBuilderDocument({ formId, start, published: opened, version: begun }: OpenedForm) {
  const toast = useToast()
  // Publishing may finish after the form was left, and the draft then still has to go.
  const [publishedForm] = useState(() => createStore(opened, { keep: true }))
  const published = useStore(publishedForm)
  const [stored] = useState<Draft>({ doc: start, version: begun })

  async function store({ doc, version: config_version }: Draft) {
    // An unpublished change that was undone again leaves nothing to keep.
    if (countChanges(publishedForm.get(), doc) === 0) return window.kivo.forms.clearDraft(formId).catch(reportError)
    const draft = {
      form_spec: doc.spec,
      theme_spec: doc.theme,
      name: doc.name,
      public_title: doc.title,
      public_description: doc.intro,
      config_version,
      saved_at: Date.now(),
    }
    try {
      await window.kivo.forms.saveDraft(formId, draft)
    } catch (error) {
      toast.error('Your changes couldn’t be saved on this computer.')
      throw error
    }
  }
  const saver = useSaver({ name: null, key: `formDraft/${formId}`, saved: stored, save: store, delayMs: SAVE_AFTER_MS })

  // What an earlier opening couldn't store is still in the saver, with the version that it began from.
  const version = useRef(saver.value.version)
  const [history] = useState(() => {
    const before = replaced.get()[formId]
    const begin = { ...historyOf(saver.value.doc), past: before ? [before] : [] }
    return createStore<EditHistory<BuilderDocument>>(begin, { keep: true })
  })
  const { past, present: doc, future } = useStore(history)
  const changes = useMemo(() => countChanges(published, doc), [published, doc])

  const [controls] = useState(() => {
    function step(change: (before: EditHistory<BuilderDocument>) => EditHistory<BuilderDocument>) {
      const before = history.get()
      history.set(change)
      const { present } = history.get()
      if (present !== before.present) keep()
      if (present === replaced.get()[formId]) forgetReplaced(formId)
    }
    const keep = () => saver.change({ doc: history.get().present, version: version.current })
    return {
      keep,
      /** The document of this moment, for whoever waited meanwhile. */
      latest: () => history.get().present,
      edit: (next: BuilderDocument) => step((before) => pushHistory(before, next)),
      undo: () => step(undo),
      redo: () => step(redo),
    }
  })

  /** Takes what the service now has. What was edited meanwhile stays, as a change. */
  function markPublished(sent: BuilderDocument, built: BuilderDocument, newVersion: number | undefined) {
    version.current = newVersion
    publishedForm.set(built)
    forgetReplaced(formId)
    history.set((now) => (now.present === sent ? { ...now, present: built } : now))
    controls.keep()
  }

  /** Replaces what is being edited, which Undo brings back. */
  function takePublished(newest: BuilderDocument, newVersion: number | undefined) {
    version.current = newVersion
    publishedForm.set(newest)
    replaced.set((others) => ({ ...others, [formId]: history.get().present }))
    controls.edit(newest)
  }

  const saving = saver.status === 'waiting' || saver.status === 'saving'
  const save: SaveState = saver.status === 'failed' ? 'failed' : saving ? 'saving' : 'idle'
  return {
    ...controls,
    doc,
    changes,
    canUndo: past.length > 0,
    canRedo: future.length > 0,
    save,
    retrySave: () => void saver.flush(),
    published,
    version,
    markPublished,
    takePublished,
  }
}

export type BuilderDocumentState = ReturnType<typeof useBuilderDocument>
