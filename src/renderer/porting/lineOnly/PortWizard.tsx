/*
 * Walks the user through bringing a number in, or through correcting a request that was sent back.
 * The state and the actions come from useKeepNumber, shared by the rail, the step's form and the
 * footer buttons, so all three show the same step. Clicks on the rail and on Back are sent to the
 * flow as events, while the main button calls next. Once the view is "sent", the heading and the
 * Back button disappear.
 */
import './portWizard.css'
import { Button } from 'antd'

import { KeepNumber } from '#renderer/porting/flow/KeepNumber.tsx'
import { mainButton } from '#renderer/porting/flow/keepWords.ts'
import { isFixing, positionOf } from '#renderer/porting/flow/portFlow.ts'
import { StepHeading } from '#renderer/porting/flow/StepHeading.tsx'
import { useKeepNumber } from '#renderer/porting/flow/useKeepNumber.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { PortRecord } from '#shared/lines/porting.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields } from '#ui/Field.tsx'
import { AlertTriangleIcon, CheckIcon } from '#ui/icons/icons.ts'

import { wizardRail } from './wizardRail.ts'

export interface PortWizardProps {
  /**
   * While false, nothing of the wizard is mounted, so each opening starts with fresh flow state
   * taken from resume.
   */
  open: boolean
  /** The request to continue; null starts a new one. */
  resume: PortRecord | null
  onClose: () => void
  /** The stored requests changed. */
  onChanged: () => void
}

/** Brings a number in, step by step, in the line-only build. */
export const PortWizard = ({ open, ...props }: PortWizardProps) =>
  open && <OpenWizard key={props.resume?.port_id ?? 'new'} {...props} />

/**
 * Closing goes through keep.close, not straight to onClose, so the flow hook takes part in it.
 * Clicks outside the dialog don't close it.
 */
function OpenWizard({ resume, onClose, onChanged }: Omit<PortWizardProps, 'open'>) {
  const keep = useKeepNumber({ look: 'lineOnly', resume, onClose, onChanged })
  const { flow, send, next } = keep
  // The port is null until a request exists. Until then there is no Back button, the rail shows a
  // general line in place of the number, and none of its steps can be clicked. A busy flow
  // disables both Back and the rail, so the step can't change under a running action.
  const { port, busy, view } = flow
  const fixing = isFixing(flow)
  // Label and disabled state both depend on the flow. The click handler reads the event's detail,
  // which is the click count: 1 for a single click, 2 for the second half of a double click, and 0
  // for a press from the keyboard, which therefore still works.
  const main = mainButton(flow)
  return (
    <Dialog
      title={fixing ? 'Fix your number transfer' : 'Transfer your number'}
      width={880}
      centered
      closeOnOutsideClick={false}
      onClose={keep.close}
      footer={
        <>
          {port && positionOf(flow) > 0 && view !== 'sent' && (
            <Button disabled={!!busy} onClick={() => send({ type: 'back' })}>
              Back
            </Button>
          )}
          {/* The next step has a button in the same place, so the second half of a double click must not send. */}
          <Button type="primary" disabled={main.disabled} onClick={({ detail }) => detail < 2 && next()}>
            {main.label}
          </Button>
        </>
      }
    >
      <div className="kivo-port-wizard kivo-dialog__scroll">
        <nav className="kivo-text-quiet kivo-port-wizard__rail" aria-label="Steps">
          <strong>{fixing ? 'Fix your transfer' : 'Transfer your number'}</strong>
          <p>{port ? formatPhone(port.phone_number) : 'Keep the number your clients know'}</p>
          <ol>
            {wizardRail(flow).map(({ key, title, note, mark, clickable }) => (
              <li key={key} data-mark={mark} aria-current={mark === 'current' ? 'step' : undefined}>
                <button type="button" disabled={!clickable || !!busy} onClick={() => send({ type: 'goTo', step: key })}>
                  <span className="kivo-port-wizard__mark" aria-hidden>
                    {mark === 'done' && <CheckIcon size={12} />}
                    {mark === 'fix' && <AlertTriangleIcon size={12} />}
                  </span>
                  <span>
                    {title}
                    <small>{note}</small>
                  </span>
                </button>
              </li>
            ))}
          </ol>
          <p>
            Your number keeps working with your current carrier until the transfer is done. Most transfers take one to
            two weeks.
          </p>
        </nav>
        <Fields>
          {view !== 'sent' && <StepHeading flow={flow} />}
          <KeepNumber compact keep={keep} />
        </Fields>
      </div>
    </Dialog>
  )
}
