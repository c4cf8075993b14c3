/*
 * Takes a new form link from a person and saves it after a second, confirming face. What is typed
 * is normalized into one piece of state, and the slug, its problem and the step to show are worked
 * out from that on every render, so they can't disagree. The confirm face sends the slug and hands
 * the one in the answer to `onDone`. Closing is left to the parent, through `onClose` and
 * `onDone`.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { MAYBE_SAVED } from '#renderer/data/saving/maybeSaved.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'

import { finishedSlug, formLink, formLinkProblem, formLinkStep, normalizeFormLink } from './formLink.ts'

interface FormLinkModalProps {
  /** Empty while the practice has none. */
  current: string
  /**
   * Called when either face is dismissed, and also when something is opened from the list of what
   * needs the old link.
   */
  onClose: () => void
  /**
   * Gets the slug from the answer to the save, not the one typed.
   */
  onDone: (slug: string) => void
}

/**
 * The slug has to come last in the link: the input's prefix is made by linking the one-letter slug
 * `x` and cutting that letter off.
 */
const linkOf = (slug: string) => formLink(slug, kivoConfig.formsUrl)

/** A new form link breaks every link that was shared, so it is confirmed on a face of its own. */
export function FormLinkModal({ current, onClose, onDone }: FormLinkModalProps) {
  // Starts from the current slug once. A `current` that changes later doesn't overwrite what was
  // typed.
  const [typed, setTyped] = useState(current)
  const [confirming, setConfirming] = useState(false)
  // Used both for the link shown on the confirm face and for the save, so the person confirms
  // exactly what is sent.
  const slug = finishedSlug(typed)
  // An empty input gives an empty string here, so no error shows under a field that was just
  // cleared.
  const problem = typed && formLinkProblem(typed)
  const step = formLinkStep(current, typed, confirming)
  // Belongs to the component and not to a face, so a failed save still shows its error after Back
  // leads to the edit face.
  const save = useAction(() => window.kivo.practice.setSlug(slug), {
    failure: 'The link couldn’t be changed. Try again.',
    codes: MAYBE_SAVED,
    check: ['account', 'snapshot'],
    inline: true,
    onDone: ({ practice_slug }) => onDone(practice_slug),
  })

  if (step === 'confirm') {
    return (
      <Dialog
        key="confirm"
        title="Update your website and shared links"
        width={460}
        busy={save.busy}
        error={save.error}
        cancelLabel="Back"
        onCancel={() => setConfirming(false)}
        action={{ label: 'Change link', busyLabel: 'Changing…', onClick: () => save.run() }}
        closeOnOutsideClick
        onClose={onClose}
      >
        <Fields>
          <p>
            Your form link becomes <strong>{linkOf(slug)}</strong>. The old link
            {current && (
              <>
                , <strong>{linkOf(current)}</strong>,
              </>
            )}{' '}
            stops working.
          </p>
          <ul className="kivo-practice-details__effects">
            <li>Forms on your website stop loading until you update the embed code.</li>
            <li>Links you’ve already shared, in emails, texts or your profiles, stop opening.</li>
          </ul>
          {current && <NeededBy thing={{ kind: 'formLink', id: linkOf(current) }} onOpen={onClose} />}
        </Fields>
      </Dialog>
    )
  }
  return (
    <Dialog
      key="edit"
      title="Change your form link"
      width={460}
      error={save.error}
      action={{ label: 'Continue', disabled: step !== 'edit', onClick: () => setConfirming(true) }}
      onClose={onClose}
    >
      <Fields>
        <Field label="Link" error={problem} hint="Lowercase letters, numbers and dashes.">
          {(control) => (
            <Input
              {...control}
              autoFocus
              spellCheck={false}
              maxLength={50}
              prefix={linkOf('x').slice(0, -1)}
              value={typed}
              onChange={({ target }) => setTyped(normalizeFormLink(target.value))}
            />
          )}
        </Field>
        <Hint>Links you’ve already shared, and forms on your website, stop working until you update them.</Hint>
      </Fields>
    </Dialog>
  )
}
