/*
 * Reshapes the state of a number being kept into the form that the shared new-line inputs read.
 * Entered values come from the keep flow, people and labels from the team, and edits go back
 * through keep.edit.
 */
import { useEmergencyAddresses } from '#renderer/lines/emergency/useEmergencyAddresses.ts'
import type { KeepNumberState } from '#renderer/porting/flow/useKeepNumber.ts'

import { E911Row, OwnerChoice, WhoAnswers } from './NewLineFields.tsx'
import type { useNewLineTeam } from './useNewLineTeam.ts'

/** What a number that moves in needs as a line. */
export function LineChoices({ keep, team }: { keep: KeepNumberState; team: ReturnType<typeof useNewLineTeam> }) {
  const { people, owner, addressId } = keep.flow.forms
  const addresses = useEmergencyAddresses()
  const address = addresses.data?.addresses.find(({ id }) => id === (addressId ?? addresses.data?.default_id))
  // A null via makes E911Row offer an address to choose instead of the toll-free note.
  const form = {
    ...team,
    people,
    owner,
    members: team.membersWith(people, owner),
    via: null,
    addresses,
    address,
    // A field left out is sent with its current value, so { people: ['u2'] } leaves the address as
    // it was.
    change: (fields: { people?: string[]; addressId?: string | null }) =>
      keep.edit({ people: fields.people ?? people, addressId: fields.addressId ?? addressId }),
    chooseOwner: (next: string | null) => keep.edit({ owner: next }),
  }
  return (
    <>
      <OwnerChoice form={form} />
      <WhoAnswers form={form} />
      <E911Row form={form} />
    </>
  )
}
