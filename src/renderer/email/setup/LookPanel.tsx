/*
 * Draws the first form and keeps no state of its own: values, busy and error come from state, and
 * typing leaves through send as edit actions. canConnect and canUseKivo decide at each render
 * which buttons work. The name and the Kivo address lock once that address exists, while the
 * own-domain fields lock only during a request, so the domain can still be changed after coming
 * back. A refusal shows under the field it is about, or else in the line above the buttons.
 */
import { Input } from 'antd'

import './lookPanel.css'
import type { Dispatch } from 'react'

import { connectLabel } from '#renderer/email/domains/connectCopy.ts'
import { DOMAIN_TEXT, domainProblem, OWN_DOMAIN_EXAMPLE } from '#renderer/email/domains/domainNames.ts'
import { StepPanel } from '#renderer/email/StepPanel.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Field } from '#ui/Field.tsx'
import { MailIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { readyLine, SETUP_COPY as COPY, SETUP_ERROR_TEXT } from './setupCopy.ts'
import {
  canConnect,
  canUseKivo,
  errorField,
  FIELD_MAX,
  ownDomainOf,
  type SetupAction,
  type SetupField,
  type SetupState,
} from './setupReducer.ts'

export interface LookPanelProps {
  state: SetupState
  send: Dispatch<SetupAction>
  /**
   * Called by the button and also by Enter in the domain field. Enter doesn't pass through the
   * button's disabled state, so the handler has to check canConnect itself.
   */
  onConnect: () => void
  onUseKivo: () => void
  onClose: () => void
}

/** Step 1: the name that clients see, the Kivo address, and an address of the practice's own. */
export function LookPanel({ state, send, onConnect, onUseKivo, onClose }: LookPanelProps) {
  const { busy, error } = state
  // Worked out from the typed text on every render, so it follows the typing without a request.
  // Null means there is no problem to show.
  const hint = domainProblem(state.ownDomain)
  // Matches by errorField's names, hence 'local_part' here although the state calls the field
  // localPart. Asking for null finds the errors that belong to no field; false means there is
  // nothing to show in that place.
  const errorAt = (field: ReturnType<typeof errorField>) =>
    error !== null && errorField(error) === field && SETUP_ERROR_TEXT[error]
  // The address exists by now. Its name can be changed in the settings.
  const fixed = busy || state.kivoReady !== null
  // Props shared by the four inputs. They are spread after control, so value and onChange from
  // here win over props of the same name in it.
  const input = (field: SetupField) => ({
    value: state[field],
    maxLength: FIELD_MAX[field],
    onChange: ({ target }: { target: { value: string } }) => send({ type: 'edit', field, value: target.value }),
  })

  return (
    <StepPanel phase="form" step={1} title={COPY.title}>
      <Field label={COPY.nameLabel} hint={COPY.nameHint} error={errorAt('name')} announce>
        {(control) => <Input {...control} {...input('name')} disabled={fixed} />}
      </Field>

      <div className="kivo-look-panel__block">
        <p className="kivo-look-panel__eyebrow">
          <MailIcon size={16} />
          {COPY.readyEyebrow}
        </p>
        <Field label={COPY.kivoAddress} hint={readyLine(state.name)} error={errorAt('local_part')} announce>
          {(control) => (
            <Input
              {...control}
              {...input('localPart')}
              spellCheck={false}
              disabled={fixed}
              suffix={`@${state.sharedDomain}`}
            />
          )}
        </Field>
      </div>

      <fieldset className="kivo-look-panel__block">
        <legend>{COPY.ownLabel}</legend>
        <div className="kivo-look-panel__own">
          <Field label={COPY.ownAddress}>
            {(control) => <Input {...control} {...input('ownLocal')} spellCheck={false} disabled={busy} suffix="@" />}
          </Field>
          <Field label={COPY.ownDomain}>
            {(control) => (
              <Input
                {...control}
                {...input('ownDomain')}
                onPressEnter={onConnect}
                spellCheck={false}
                disabled={busy}
                placeholder={OWN_DOMAIN_EXAMPLE}
                status={hint ? 'error' : ''}
                aria-invalid={hint !== null}
              />
            )}
          </Field>
        </div>
        {hint && <p role="status">{DOMAIN_TEXT[hint]}</p>}
      </fieldset>
      <ErrorLine>{errorAt(null)}</ErrorLine>

      <div className="kivo-look-panel__buttons">
        <ActionButton look="filled" disabled={!canConnect(state)} onClick={onConnect}>
          {connectLabel(ownDomainOf(state))}
        </ActionButton>
        <LinkButton disabled={!canUseKivo(state)} onClick={onUseKivo}>
          {busy ? COPY.settingUp : COPY.useKivo}
        </LinkButton>
        <LinkButton disabled={busy} onClick={onClose}>
          {COPY.cancel}
        </LinkButton>
      </div>
    </StepPanel>
  )
}
