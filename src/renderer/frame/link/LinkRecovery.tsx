/*
 * Renders the two steps of linking with a recovery code: the form, then a question about the
 * person's other devices. It keeps no state of its own. What is typed, the fetched devices and the
 * running call live in the recovery object from useLinkRecovery, and setting or clearing its
 * confirm value moves between the steps.
 */
import { Checkbox } from 'antd'

import './linkRecovery.css'
import { useWriteToSupport } from '#renderer/frame/help/useWriteToSupport.ts'
import { RecoveryCodeField } from '#renderer/frame/recovery/RecoveryCodeField.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { LINK_APPROVAL_COPY as COPY } from './linkCopy.ts'
import { offersRemove, recoveryConfirmCopy } from './linkWords.ts'
import type { LinkRecoveryState } from './useLinkRecovery.ts'

export interface LinkRecoveryProps {
  recovery: LinkRecoveryState
  onBack: () => void
}

export function LinkRecovery({ recovery, onBack }: LinkRecoveryProps) {
  const { field, complete, confirm, askToConfirm } = recovery
  const writeToSupport = useWriteToSupport()
  // While confirm is set the question replaces the form, so the field's error isn't visible until
  // confirm is cleared again.
  if (confirm) return <ConfirmLink recovery={recovery} loading={confirm.loading} devices={confirm.devices} />
  return (
    <>
      <p>{COPY.recoveryText}</p>
      <form
        className="kivo-flow-stack"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          askToConfirm()
        }}
      >
        <RecoveryCodeField {...field} />
        <ActionButton type="submit" look="filled" large disabled={field.busy || !complete}>
          {field.busy ? COPY.recoverySubmitting : COPY.recoverySubmit}
        </ActionButton>
      </form>
      <p className="kivo-link-recovery__hint">
        {COPY.noCode} <LinkButton onClick={() => writeToSupport('I lost my only computer')}>{COPY.noAdmin}</LinkButton>
      </p>
      <LinkButton className="kivo-link-recovery__back" onClick={onBack} disabled={field.busy}>
        Back
      </LinkButton>
    </>
  )
}

interface ConfirmLinkProps {
  recovery: LinkRecoveryState
  loading: boolean
  /**
   * Taken from the function that words the question, so null for an unknown list stays allowed
   * here.
   */
  devices: Parameters<typeof recoveryConfirmCopy>[0]
}

/**
 * The checkbox has to wait for loading to end: devices is null until then, and offersRemove takes
 * null as a list that may hold something. With an empty list the checkbox stays away, as there is
 * nothing to remove.
 */
function ConfirmLink({ recovery, loading, devices }: ConfirmLinkProps) {
  const { removeOthers, setRemoveOthers, link, back } = recovery
  const { busy } = recovery.field
  // Worked out on every render, so ticking the checkbox changes the text and the button's label at
  // once.
  const copy = recoveryConfirmCopy(devices, removeOthers)
  return (
    <>
      {loading ? <p role="status">{copy.checking}</p> : <p>{copy.text}</p>}
      {!loading && offersRemove(devices) && (
        <Checkbox
          className="kivo-link-recovery__remove"
          checked={removeOthers}
          disabled={busy}
          onChange={({ target }) => setRemoveOthers(target.checked)}
        >
          {copy.removeOthers}
        </Checkbox>
      )}
      <p className="kivo-link-recovery__hint">{copy.better}</p>
      <ActionButton look="filled" large disabled={busy || loading} aria-busy={busy} onClick={link}>
        {busy ? COPY.recoverySubmitting : copy.confirm}
      </ActionButton>
      <LinkButton className="kivo-link-recovery__back" onClick={back} disabled={busy}>
        {copy.back}
      </LinkButton>
    </>
  )
}
