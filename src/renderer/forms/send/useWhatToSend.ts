/*
 * Holds the choice of what to send, a packet or a single form, and derives from it what can go out
 * and what stands in the way. The two lists load separately, and the kind and the ids live in
 * state, so the chosen item is looked up again on each render and follows a reload.
 */
import { useState } from 'react'

import { packetBlocker } from '#renderer/forms/packets/packetWords.ts'
import { usePacketForms, usePackets } from '#renderer/forms/packets/usePackets.ts'
import type { WhatToSend } from '#shared/forms/formsSent.ts'

type Kind = WhatToSend['kind']

export type WhatChoice = ReturnType<typeof useWhatToSend>

/** The packets and forms on offer, and the one that is chosen. Each kind remembers its own choice. */
export function useWhatToSend(preset: WhatToSend | undefined) {
  const packetsLoad = usePackets()
  const formsLoad = usePacketForms()
  const [chosenKind, setKind] = useState<Kind | null>(preset?.kind ?? null)
  const [ids, setIds] = useState<{ [Key in Kind]?: string }>(preset ? { [preset.kind]: preset.id } : {})

  const packets = packetsLoad.data ?? []
  const forms = formsLoad.data ?? []
  const loading = packetsLoad.loading || formsLoad.loading
  const anyPacket = packets.some((one) => !packetBlocker(one))
  const anyForm = forms.some((one) => one.publishable)
  // Setting state while rendering makes React render again at once; it happens once, as a kind is
  // chosen then. Both lists must have loaded, or a slow list of packets would look like an empty
  // one.
  if (!chosenKind && !loading && !anyPacket && anyForm) setKind('form')

  const kind = chosenKind ?? 'packet'
  const id = ids[kind]
  const packet = kind === 'packet' ? packets.find((one) => one.bundle_id === id) : undefined
  const form = kind === 'form' ? forms.find((one) => one.form_id === id) : undefined
  const blocker = packet && packetBlocker(packet)
  // A problem doesn't clear what is chosen, so a caller has to look at both before it sends.
  const unpublished = form && !form.publishable ? 'It isn’t published. Publish it in My forms first.' : null

  return {
    packets,
    forms,
    loading,
    failed: packetsLoad.failed || formsLoad.failed,
    reload: () => Promise.all([packetsLoad.reload(), formsLoad.reload()]),
    nothingToSend: !loading && !anyPacket && !anyForm,
    kind,
    setKind,
    choose: (next: string) => setIds({ ...ids, [kind]: next }),
    packet,
    form,
    /** Only what the select shows can be sent. */
    what: id && (packet || form) ? { kind, id } : null,
    problem: blocker ? `${blocker}. Fix it in Forms › Packets, or pick another.` : unpublished,
  }
}
