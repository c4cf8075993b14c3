/*
 * Shows the default 911 address and lets an admin replace it. Changing it takes two steps: the
 * dialog first stores the new address as the default, then the card has the lines registered with
 * it. The second step can fail for some lines after the first has succeeded, so it has its own
 * progress text, error and retry outside the dialog. Both components use the same loaded
 * addresses, which the dialog updates before the card goes on.
 */
import { useState } from 'react'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { e911Addresses } from '#renderer/calls/emergency/e911Addresses.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { applyDefaultAddress } from '#renderer/lines/emergency/useAddAddress.ts'
import { useAddressForm } from '#renderer/lines/emergency/useAddressForm.tsx'
import { useEmergencyAddresses } from '#renderer/lines/emergency/useEmergencyAddresses.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import type { EmergencyAddresses, EmergencyAddressInput } from '#shared/lines/lines.ts'
import { andList } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

/** Where 911 sends help for every line that has no address of its own. */
export function EmergencyCard({ admin }: { admin: boolean }) {
  const saved = useSaved()
  const addresses = useEmergencyAddresses()
  const { data: lines = [] } = useServerLines()
  const [open, setOpen] = useState(false)
  const list = addresses.data
  // Undefined when there is no default, or when its id is not among the addresses. The card then
  // says "Not set" and offers "Add".
  const current = list?.addresses.find(({ id }) => id === list.default_id)
  // Counts the lines with an address other than the default. With default 'a' and lines holding
  // 'a', 'b' and nothing, the result is 1.
  const own = lines.filter(({ emergency_address_id: id }) => id && id !== list?.default_id).length

  // Each line has to be registered anew; until then 911 has its old address.
  const apply = useAction(
    async () => {
      // Not awaited yet: the running promise has to reach `finishBeforeLeaving` first. Awaiting
      // here would hand it over only after the work was done, when there is nothing left to
      // protect.
      const applying = applyDefaultAddress()
      // Signing out in between would leave some lines with the old address.
      finishBeforeLeaving(applying)
      // Lists the lines that kept the old address. An empty list means success. Otherwise the
      // result is a failure that names them, even if other lines went through.
      const missed = await applying
      // Runs after a partial failure too, because some lines may have changed. Nothing waits for
      // it, so it doesn't hold up the result.
      void e911Addresses.refresh({ force: true })
      return missed.length === 0
        ? { ok: true as const }
        : { ok: false as const, message: `The old address is still registered for ${andList(missed)}.` }
    },
    {
      failure: 'Kivo couldn’t read your lines, so they may still have the old address.',
      codes: { UNKNOWN: 'Your lines may still have the old address.' },
      check: ['lines'],
      inline: true,
      onDone: saved,
    },
  )

  // The dialog closes before the lines are done, and the card shows the progress instead. By now
  // the new default is stored, so "Try again" repeats only `apply` and nobody has to enter the
  // address twice.
  function finish() {
    setOpen(false)
    apply.run()
  }

  function status() {
    // Null has to be caught here, ahead of the check for a missing list below. That check would
    // also match null and show "Loading…" with no way to retry.
    if (addresses.failed || list === null) {
      return (
        <ErrorLine>
          Couldn’t load the 911 address. <LinkButton onClick={() => void addresses.reload()}>Try again</LinkButton>
        </ErrorLine>
      )
    }
    if (!list) return 'Loading…'
    return current ? (
      <>
        <StatusTag tone="tint">Registered</StatusTag> {current.text}
      </>
    ) : (
      <>
        <StatusTag tone="attention">Not set</StatusTag> Add the address where your phones are.
      </>
    )
  }

  return (
    <SettingsSection title="Emergency calls" description="The address 911 services get for your lines.">
      <SettingsRow
        label="911 address"
        description={
          <>
            {status()}
            {own > 0 && (
              <p>{own === 1 ? '1 line uses' : `${own} lines use`} its own address, set on the line’s page.</p>
            )}
          </>
        }
        control={
          admin &&
          list && (
            <LinkButton label={current ? 'Change the 911 address' : 'Add a 911 address'} onClick={() => setOpen(true)}>
              {current ? 'Change' : 'Add'}
            </LinkButton>
          )
        }
      />
      {(apply.busy || apply.error) && (
        <CardBody>
          {apply.busy ? (
            <p role="status">Giving your lines the new address…</p>
          ) : (
            <Banner tone="urgent" action="Try again" onAction={() => apply.run()}>
              {apply.error}
            </Banner>
          )}
        </CardBody>
      )}
      {open && list && <AddressModal list={list} onCancel={() => setOpen(false)} onChosen={finish} />}
    </SettingsSection>
  )
}

interface AddressModalProps {
  /**
   * The addresses as the card has them. `add` builds the new list from these.
   */
  list: EmergencyAddresses
  onCancel: () => void
  /** The new default is in `useEmergencyAddresses` by then. */
  onChosen: () => void
}

function AddressModal({ list, onCancel, onChosen }: AddressModalProps) {
  // Used here for `set`: what is stored through it also reaches the card behind the dialog.
  const addresses = useEmergencyAddresses()

  // On success the loaded addresses are updated from the answer, without another request. On
  // failure they stay as they are. The form gets the answer in both cases.
  async function add(form: EmergencyAddressInput) {
    const answer = await window.kivo.lineControls.addEmergencyAddress(form, true)
    if (answer.ok) {
      const { address } = answer
      // The answer may carry an address that is already listed. Taking out the entry with that id
      // first keeps it from appearing twice.
      const others = list.addresses.filter(({ id }) => id !== address.id)
      addresses.set({ ...list, addresses: [...others, address], default_id: address.id, suggested: null })
    }
    return answer
  }

  // A suggestion fills the form only while the practice has no address at all. With one or more on
  // the list, the form gets null.
  const { fields, check, error, complete } = useAddressForm({
    initial: list.addresses.length === 0 ? list.suggested : null,
    add,
    onAdded: onChosen,
  })
  return (
    <Dialog
      title="911 address"
      width={520}
      busy={check.busy}
      error={error}
      action={{ label: 'Check and use', busyLabel: 'Checking…', disabled: !complete, onClick: () => check.run() }}
      onClose={onCancel}
    >
      <div className="kivo-flow-stack">
        <p className="kivo-text-muted">
          Where your phones are. 911 services send help here when someone calls 911 from a line that uses the practice
          address.
        </p>
        {fields}
      </div>
    </Dialog>
  )
}
