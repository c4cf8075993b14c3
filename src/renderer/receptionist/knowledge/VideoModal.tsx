/*
 * Edits one video in a dialog and shows errors from two sources: checks made on the draft at each
 * render, and refusals that come back from onSave. The draft is what was typed, whole is the form
 * in which it would be saved, and the checks run on whole. A check stays hidden until its field is
 * left with text in it or Save is pressed. A refusal shows at once and goes when its field is
 * typed in. After a successful save the parent closes the modal.
 */
import { Input, type InputRef } from 'antd'
import type { TextAreaRef } from 'antd/es/input/TextArea'
import { useRef, useState } from 'react'

import type { HelpVideo } from '#shared/practice/receptionist.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'

import {
  VIDEO_ABOUT_MAX,
  VIDEO_TITLE_MAX,
  VIDEO_URL_MAX,
  videoErrors,
  withScheme,
  type VideoDraft,
} from './helpVideos.ts'
import type { FieldErrors, VideoField } from './knowledgeErrors.ts'

/**
 * In the order of the form, so focusFirst finds the topmost field with an error.
 */
const FIELDS: readonly VideoField[] = ['title', 'url', 'about']

interface VideoModalProps {
  /** Null for a new video. */
  value: HelpVideo | null
  onCancel: () => void
  /** Resolves null once the video is saved. */
  onSave: (draft: VideoDraft) => Promise<FieldErrors | null>
}

/** Mounted while it is open. */
export function VideoModal({ value, onCancel, onSave }: VideoModalProps) {
  // value is read only on mount, so showing another video takes a fresh mount.
  const [draft, setDraft] = useState<VideoDraft>(() => ({
    title: value?.title ?? '',
    url: value?.url ?? '',
    about: value?.about ?? '',
  }))
  /** The fields whose check shows. */
  const [checked, setChecked] = useState<readonly VideoField[]>([])
  const [refusal, setRefusal] = useState<FieldErrors>({ fields: {}, other: null })
  const [busy, setBusy] = useState(false)
  // Filled by the ref callbacks in control, so that focusFirst can reach an input by its field.
  const inputs = useRef<Partial<Record<VideoField, InputRef | TextAreaRef | null>>>({})

  // As it will be saved: an error that went away on leaving the field would move the button that is being pressed.
  const whole = { ...draft, url: withScheme(draft.url) }
  const problems = videoErrors(whole)
  // A refusal takes precedence over the local check. The "about" field has no blur handler, so its
  // check shows only after Save is pressed.
  const errorOf = (field: VideoField) =>
    refusal.fields[field] ?? (checked.includes(field) ? problems[field] : undefined) ?? false

  // The refusal of this field and the general message speak of text that has now changed, so both
  // go. Refusals of other fields stay.
  function type(field: VideoField, text: string) {
    setDraft({ ...draft, [field]: text })
    setRefusal({ fields: { ...refusal.fields, [field]: undefined }, other: null })
  }
  // Writes the text from whole back, which makes a scheme added to the link visible. An empty
  // field isn't marked as checked, so tabbing through a new form raises no errors. A field may be
  // listed twice, which does no harm because only its presence counts.
  function leave(field: 'title' | 'url') {
    const text = whole[field]
    if (text !== draft[field]) setDraft({ ...draft, [field]: text })
    if (text) setChecked([...checked, field])
  }
  // Falls back to the title when none of the fields has an error.
  const focusFirst = (errors: FieldErrors['fields']) =>
    inputs.current[FIELDS.find((field) => errors[field]) ?? 'title']?.focus()

  async function save() {
    setDraft(whole)
    setChecked(FIELDS)
    // problems and whole are values of the current render, so this doesn't depend on the two state
    // updates above having taken effect.
    if (Object.keys(problems).length > 0) return focusFirst(problems)
    setBusy(true)
    const refused = await onSave(whole)
    setBusy(false)
    if (!refused) return
    setRefusal(refused)
    // With only a general message the focus stays where it is; focusFirst would otherwise jump to
    // the title.
    if (Object.keys(refused.fields).length > 0) focusFirst(refused.fields)
  }

  const control = (field: VideoField) => ({
    ref: (input: InputRef | TextAreaRef | null) => void (inputs.current[field] = input),
    value: draft[field],
    onChange: ({ target }: { target: { value: string } }) => type(field, target.value),
  })

  return (
    <Dialog
      title={value ? 'Change video' : 'Add a video'}
      busy={busy}
      error={refusal.other}
      onClose={onCancel}
      action={{ label: 'Save', disabled: !draft.title.trim() || !draft.url.trim(), onClick: save }}
    >
      <Fields>
        <Field label="Title" error={errorOf('title')} announce>
          {(shared) => (
            <Input
              {...shared}
              {...control('title')}
              autoFocus
              maxLength={VIDEO_TITLE_MAX}
              placeholder="e.g. Parking and getting here"
              onBlur={() => leave('title')}
            />
          )}
        </Field>
        <Field label="Link" error={errorOf('url')} announce>
          {(shared) => (
            <Input
              {...shared}
              {...control('url')}
              type="url"
              spellCheck={false}
              autoComplete="off"
              maxLength={VIDEO_URL_MAX}
              placeholder="https://"
              onBlur={() => leave('url')}
            />
          )}
        </Field>
        <Field
          label="What it covers (optional)"
          hint="Helps the chat pick the right one"
          error={errorOf('about')}
          announce
        >
          {(shared) => (
            <Input.TextArea
              {...shared}
              {...control('about')}
              autoSize={{ minRows: 2, maxRows: 4 }}
              maxLength={VIDEO_ABOUT_MAX}
              placeholder="e.g. Where to park and which entrance to use"
            />
          )}
        </Field>
      </Fields>
    </Dialog>
  )
}
