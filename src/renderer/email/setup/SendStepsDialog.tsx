/*
 * Asks for an address and an optional note, and sends them with the domain's id through
 * api.sendSteps. What is typed and how the sending went live in stepsReducer, while stepsRequest
 * turns the two fields into a request or an error code. Errors about a field show under it and the
 * others in the dialog's own error place. After a success, or without a domain, a plain message
 * with one button replaces the form.
 */
import './sendSteps.css'
import { Input } from 'antd'
import { useReducer } from 'react'

import type { DomainsApi } from '#renderer/email/domains/domainsApi.ts'
import { STEPS_NOTE_MAX } from '#shared/email/emailDomains.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'

import { noteCountText, STEPS_COPY as COPY, STEPS_ERROR_TEXT } from './sendStepsCopy.ts'
import { canSendSteps, fieldErrors, fieldOf, initialSteps, stepsReducer } from './sendStepsReducer.ts'
import { noteCount, stepsRequest } from './sendStepsRules.ts'

export interface SendStepsDialogProps {
  /** Null while no domain has been claimed. */
  domainId: string | null
  api: Pick<DomainsApi, 'sendSteps'>
  onClose: () => void
}

/** Sends the domain's DNS settings to whoever manages the practice's website. */
export function SendStepsDialog({ domainId, api, onClose }: SendStepsDialogProps) {
  const [state, dispatch] = useReducer(stepsReducer, initialSteps)
  const { to, note, busy, sent, error } = state
  const errors = fieldErrors(state)
  // False rather than undefined or an empty text stands for no error, both for the fields and for
  // the dialog.
  const textOf = (code: typeof error) => (code ? STEPS_ERROR_TEXT[code] : false)
  const length = noteCount(note)

  async function send() {
    // canSendSteps looks at the note but not at the address, so an empty or malformed address gets
    // past this line and is caught by stepsRequest below.
    if (!domainId || !canSendSteps(state)) return
    const request = stepsRequest(domainId, to, note)
    // A string is the code of a problem; a request is an object.
    if (typeof request === 'string') {
      // Turns on the live address check. Without it the error would vanish at the first edit, even
      // if the address were still wrong.
      dispatch({ type: 'tried' })
      return dispatch({ type: 'result', result: { ok: false, code: request } })
    }
    // Has to come before the await: from here on the reducer drops edits, so the fields keep
    // showing what was sent.
    dispatch({ type: 'busy' })
    // A rejected call becomes an ordinary 'failed' answer. Otherwise no result would be dispatched
    // and the dialog would stay busy.
    const result = await api.sendSteps(request).catch(() => ({ ok: false, code: 'failed' }) as const)
    dispatch({ type: 'result', result })
  }

  if (sent || !domainId)
    return (
      <Dialog
        title={COPY.title}
        centered
        cancelLabel={null}
        onClose={onClose}
        action={{ label: COPY.done, onClick: onClose }}
      >
        <p data-phase={sent ? 'steps-sent' : 'steps'} role="status">
          {sent ? COPY.sent : COPY.noDomain}
        </p>
      </Dialog>
    )

  // The dialog's error leaves out codes that belong to a field: RATE_LIMITED shows there,
  // RECIPIENT_REFUSED only under the address.
  return (
    <Dialog
      title={COPY.title}
      centered
      busy={busy}
      cancelLabel={COPY.cancel}
      error={!fieldOf(error) && textOf(error)}
      onClose={onClose}
      action={{
        label: COPY.send,
        busyLabel: COPY.sending,
        disabled: !canSendSteps(state),
        onClick: () => void send(),
      }}
    >
      <div className="kivo-flow-stack" data-phase="steps">
        <p>{COPY.lead}</p>
        <Fields>
          <Field label={COPY.to} error={textOf(errors.to)} announce>
            {(control) => (
              <Input
                {...control}
                type="email"
                autoComplete="off"
                spellCheck={false}
                disabled={busy}
                value={to}
                onChange={({ target }) => dispatch({ type: 'edit', field: 'to', value: target.value })}
              />
            )}
          </Field>
          <Field label={COPY.note} error={textOf(errors.note)} announce>
            {(control) => (
              <Input.TextArea
                {...control}
                rows={3}
                placeholder={COPY.placeholder}
                disabled={busy}
                value={note}
                onChange={({ target }) => dispatch({ type: 'edit', field: 'note', value: target.value })}
              />
            )}
          </Field>
        </Fields>
        <p className="kivo-text-quiet kivo-send-steps__count" data-over={length > STEPS_NOTE_MAX}>
          {noteCountText(length)}
        </p>
        <p className="kivo-text-quiet">{COPY.about}</p>
      </div>
    </Dialog>
  )
}
