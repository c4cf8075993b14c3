/*
 * Shows a line's 911 state and 911 address as two settings rows. The state comes ready from the
 * caller, while the address text is looked up in the practice's list, which is read here. Retrying
 * and choosing an address are offered to admins only.
 */
import './e911Status.css'
import type { ServerLine } from '#shared/lines/lines.ts'
import { MapPinIcon, SirenIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

import { e911AddressWords, type LineE911State } from './e911State.ts'
import { useEmergencyAddresses } from './useEmergencyAddresses.ts'

export interface E911DetailRowsProps {
  state: LineE911State
  line: ServerLine
  admin: boolean
  busy: boolean
  onRetry: () => void
  onChoose: () => void
}

export function E911DetailRows({ state, line, admin, busy, onRetry, onChoose }: E911DetailRowsProps) {
  const { data: list, failed } = useEmergencyAddresses()
  // The kind alone isn't enough: a `via_local_line` status without a usable local line has the
  // kind `not_working`, yet has no address of its own to show either.
  const hasOwnSetup = state.kind !== 'via_local' && line.emergency_status !== 'via_local_line'
  // Passing null instead of undefined keeps a failed read from being worded as 'Loading…'.
  const unread = line.emergency_address_id ? e911AddressWords(line, null) : 'Practice default · couldn’t load it'
  return (
    <>
      <SettingsRow
        icon={<SirenIcon size={18} />}
        label="911"
        value={
          <span className="kivo-e911-status__value" data-tone={state.tone}>
            {hasOwnSetup ? state.label : state.title}
          </span>
        }
        control={
          admin &&
          state.canRetry && (
            <LinkButton disabled={busy} onClick={onRetry}>
              {busy ? 'Trying…' : state.retryLabel}
            </LinkButton>
          )
        }
      />
      {hasOwnSetup && (
        <SettingsRow
          icon={<MapPinIcon size={18} />}
          label="911 address"
          value={failed ? unread : e911AddressWords(line, list)}
          onClick={admin ? onChoose : undefined}
        />
      )}
    </>
  )
}
