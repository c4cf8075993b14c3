/*
 * Holds the words for each fault of this computer and, where the app can help, the action that
 * goes with them. The banner and the full screen both look a fault up in TROUBLE_COPY and hand the
 * action's does to useComputerTroubles, which carries it out. The table is built once, as the
 * module loads, so kivoConfig has to be ready by then.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { ComputerTrouble } from '#shared/account/computerTrouble.ts'

/**
 * Having an action also decides how the banner treats a fault: with one it is urgent and can't be
 * dismissed, without one it is milder and can be put away.
 */
export interface TroubleCopy {
  title: string
  text: string
  /** Without one the person can only take note. */
  action?: { label: string; does: 'recheck' | 'repair' | 'signOut' }
}

/** The line-only build can't erase its own data. */
const SET_UP_ANEW = kivoConfig.practiceScope
  ? 'erase Kivo data on this computer in Settings › Data and BAA'
  : 'remove this computer in Settings on another device, or ask an owner or admin to'

/**
 * Shared by faults that the person mends outside the app, such as a full disk. Without as const,
 * does would widen to string and no longer fit TroubleCopy.
 */
const CHECK_AGAIN = { label: 'Check again', does: 'recheck' } as const

/**
 * The Record type demands an entry for every ComputerTrouble, so a lookup needs no fallback, and a
 * new fault without words fails the type check.
 */
export const TROUBLE_COPY: Record<ComputerTrouble, TroubleCopy> = {
  disk_full: {
    title: 'This computer’s disk is full',
    text: 'Kivo can’t store new texts or voicemails until you free some space, and then fetches what it missed.',
    action: CHECK_AGAIN,
  },
  database_readonly: {
    title: 'Kivo’s data on this computer is write-protected',
    text: 'Kivo can’t store new texts or voicemails. Give your account the right to change Kivo’s folder, then check again.',
    action: CHECK_AGAIN,
  },
  keychain_locked: {
    title: 'Kivo can’t open this computer’s keychain',
    text: 'The keys to your practice’s data are kept there. Unlock the keychain, then check again.',
    action: CHECK_AGAIN,
  },
  key_missing: {
    title: 'A key is missing from this computer’s keychain',
    text: 'Sign out and sign in again, and Kivo fetches your practice’s data anew.',
    action: { label: 'Sign out', does: 'signOut' },
  },
  database_damaged: {
    title: 'Kivo’s data on this computer is damaged',
    text: 'Repair it, and Kivo fetches your practice’s texts and calls again.',
    action: { label: 'Repair', does: 'repair' },
  },
  database_newer: {
    title: 'Kivo’s data on this computer needs a newer Kivo',
    text: 'A newer version has been used here. Install the latest one, or new texts and calls may not be stored.',
  },
  clock_wrong: {
    title: 'This computer’s clock is wrong',
    text: 'Set the date and time in your system settings, or times will be off and signing in may fail.',
  },
  device_key_missing: {
    title: 'This computer can’t receive new keys',
    text: `New texts and contacts may stay locked here. Quit Kivo and open it again. If this message comes back, ${SET_UP_ANEW}, then sign in again.`,
  },
  texts_lost: {
    title: 'Kivo’s data on this computer was damaged',
    text: 'Kivo started afresh and fetches your texts and calls again once you’re signed in. Texts and changes that hadn’t been sent yet may be lost: look at the conversations and contacts you worked on last.',
  },
  database_replaced: {
    title: 'Kivo’s data on this computer was damaged',
    text: 'Kivo started afresh and kept your keys. Once you’re signed in, it fetches your texts and calls again.',
  },
}

/**
 * Stands apart from the table because it tells how an action ended, not which fault there is.
 */
export const REPAIR_FAILED = 'Kivo couldn’t repair its data. Quit Kivo and open it again.'
