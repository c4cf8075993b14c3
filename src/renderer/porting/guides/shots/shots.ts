/*
 * Ties each ShotKey to the component that draws it and to the words that describe it. ShotPicture
 * looks a key up here and puts the component inside its own svg element. Because the table is a
 * Record over ShotKey, adding a key there without an entry here fails the type check.
 */
import type { ComponentType } from 'react'

import type { ShotKey } from '#renderer/porting/guides/guideParts.ts'

import { AnyBill, AttBill } from './billShots.tsx'
import { NumberUnlocked, SettingsAccount, UnlockDialog, VoicemailPin } from './googleVoiceShots.tsx'
import { AttTransferPin, TMobileTransferPin, VerizonTransferPin } from './mobileShots.tsx'

export interface Shot {
  /**
   * Takes no props and must return SVG elements without an outer svg, since ShotPicture supplies
   * that along with the 640 by 400 area.
   */
  Picture: ComponentType
  /**
   * Becomes the label of the whole image, which replaces the texts drawn inside for screen
   * readers. It has to name what is ringed, as the rings are purely visual, and needs an update
   * when a ring moves to something else.
   */
  alt: string
}

/** The companies' screens, drawn anew with sample data. */
export const SHOTS: Readonly<Record<ShotKey, Shot>> = {
  'gv-1-settings-account': {
    Picture: SettingsAccount,
    alt: 'Google Voice Settings, Account tab: your number with the Unlock button marked.',
  },
  'gv-2-unlock-dialog': {
    Picture: UnlockDialog,
    alt: 'The “Unlock your number?” dialog with the $3.00 fee and Continue marked.',
  },
  'gv-3-number-unlocked': {
    Picture: NumberUnlocked,
    alt: 'Google Voice Settings, Account: the number shows “Number unlocked”.',
  },
  'gv-4-voicemail-pin': {
    Picture: VoicemailPin,
    alt: 'Google Voice Settings, Voicemail tab: the Voicemail PIN field marked.',
  },
  'att-1-transfer-pin': {
    Picture: AttTransferPin,
    alt: 'AT&T account Settings: Number Transfer PIN with Request new PIN, and Wireless Account Lock, marked.',
  },
  'att-2-bill-account-number': {
    Picture: AttBill,
    alt: 'An AT&T statement: account number, account holder, service address and main number marked.',
  },
  'vz-1-transfer-pin': {
    Picture: VerizonTransferPin,
    alt: 'My Verizon: Generate PIN, then the Number Transfer PIN and account number, marked.',
  },
  'tmo-1-transfer-pin': {
    Picture: TMobileTransferPin,
    alt: 'T-Life Permissions & controls: Port Out Protection and Transfer PIN marked.',
  },
  'bill-generic-fields': {
    Picture: AnyBill,
    alt: 'A phone bill: account number, account holder, service address and main number marked.',
  },
}
