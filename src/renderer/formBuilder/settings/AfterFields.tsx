/*
 * Edits what people see once they have sent a form: the success texts, two optional buttons, and
 * the texts for a failed send. Values are read from the spec, and each edit hands a changed spec
 * to onSpec. Only the link button has state of its own, because a half-typed address has to stay
 * in its field without reaching the spec.
 */
import { useState } from 'react'

import { setSuccess } from '#renderer/formspec/edit/builderDocument.ts'
import { sameValue } from '#renderer/formspec/edit/elements.ts'
import type { FormSpec, SuccessAction } from '#shared/formspec/formSpec.ts'
import { Hint } from '#ui/Hint.tsx'
import { SwitchField, TextField } from '#ui/panel/PanelFields.tsx'

import { linkProblem, sendAnother, setSubmitError, successActions, successLink } from './formSettings.ts'

const SEND_ANOTHER = 'Send another'

interface AfterFieldsProps {
  spec: FormSpec
  onSpec: (spec: FormSpec) => void
}

export function AfterFields({ spec, onSpec }: AfterFieldsProps) {
  const { success, submit_error: failed } = spec.states
  const again = sendAnother(spec)
  // Both buttons are kept in the same list of success actions, so the type says which one is
  // meant. A button that is switched off is passed as undefined.
  const setAction = (type: 'reset_form' | 'link', action: SuccessAction | undefined) =>
    onSpec(setSuccess(spec, { actions: successActions(spec, type, action) }))

  return (
    <>
      <h4>Once it’s sent</h4>
      <TextField
        label="Title"
        maxLength={240}
        error={!success.title.trim() && 'Add a title.'}
        value={success.title}
        onChange={(title) => onSpec(setSuccess(spec, { title }))}
      />
      <TextField
        label="Message"
        maxLength={2000}
        lines={[2, 6]}
        error={!success.message.trim() && 'Add a message.'}
        value={success.message}
        onChange={(message) => onSpec(setSuccess(spec, { message }))}
      />
      {spec.elements.some(({ type }) => type === 'scheduling') && (
        <Hint>Clients who book also see the day and time they picked.</Hint>
      )}
      <SwitchField
        label="Button to send another"
        checked={again !== undefined}
        onChange={(on) => setAction('reset_form', on ? { type: 'reset_form', label: SEND_ANOTHER } : undefined)}
      />
      <SuccessLinkFields spec={spec} onLink={(link) => setAction('link', link)} />
      <h4>If it doesn’t send</h4>
      <TextField
        label="Title"
        maxLength={240}
        error={!failed.title.trim() && 'Add a title.'}
        value={failed.title}
        onChange={(title) => onSpec(setSubmitError(spec, { title }))}
      />
      <TextField
        label="Message"
        maxLength={2000}
        lines={[2, 6]}
        error={!failed.message.trim() && 'Add a message.'}
        value={failed.message}
        onChange={(message) => onSpec(setSubmitError(spec, { message }))}
      />
      <TextField
        label="Button"
        maxLength={80}
        placeholder="Try again"
        value={failed.retry_label}
        onChange={(retry_label) => onSpec(setSubmitError(spec, { retry_label }))}
      />
    </>
  )
}

/** The form keeps its last valid link while another is being typed. */
function SuccessLinkFields({ spec, onLink }: { spec: FormSpec; onLink: (link: SuccessAction | undefined) => void }) {
  const stored = successLink(spec)
  // beside is the stored link this draft belongs to. The draft is shown only while the two are
  // equal: if the draft was typed beside link A and the spec now holds link B, the fields show B.
  const [draft, setDraft] = useState<{ label: string; href: string; beside: SuccessAction | undefined } | null>(null)
  // An undo changes the stored link, and then shows in the fields too.
  const link = draft && sameValue(draft.beside, stored) ? draft : stored
  // A draft with two empty texts also counts as on, so the switch stays on before there is a valid
  // link to store.
  const isOn = link !== undefined

  function edit(change: { label?: string; href?: string }) {
    // Starts from what the fields show, so changing the words keeps the address and the other way
    // round.
    const next = { label: link?.label ?? '', href: link?.href ?? '', ...change }
    const label = next.label.trim()
    const isReady = label && !linkProblem(next.href)
    // A ready draft is tied to the trimmed link that is about to be stored, not to the old one.
    // Otherwise the draft would stop matching as soon as the spec changed. Typing "Back " stores
    // "Back", while the field keeps the space for the next word.
    const beside: SuccessAction | undefined = isReady ? { type: 'link', label, href: next.href.trim() } : stored
    setDraft({ ...next, beside })
    if (isReady) onLink(beside)
  }

  return (
    <>
      <SwitchField
        label="Button to another page"
        checked={isOn}
        onChange={(on) => {
          // Switching on opens empty fields and stores nothing yet; the spec gets its link with
          // the first edit that makes both fields valid.
          setDraft(on ? { label: '', href: '', beside: stored } : null)
          if (!on) onLink(undefined)
        }}
      />
      {isOn && (
        <>
          <TextField
            label="Button words"
            maxLength={80}
            placeholder="Back to our website"
            value={link.label}
            onChange={(label) => edit({ label })}
          />
          <TextField
            code
            label="Page address"
            maxLength={2000}
            placeholder="https://www.example.com"
            error={link.href && linkProblem(link.href)}
            value={link.href}
            onChange={(href) => edit({ href })}
          />
        </>
      )}
    </>
  )
}
