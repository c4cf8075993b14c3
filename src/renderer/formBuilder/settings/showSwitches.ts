// What the clients' page shows around the form's questions.
import type { ThemeSpec } from '#shared/formspec/formSpec.ts'

import { setThemeValue } from './formLook.ts'

/**
 * The order here is also the order of the names in showSummary. Each value is a key of the theme's
 * `show`, so a new item needs a case in showState as well.
 */
export const SHOW_ITEMS = [
  { value: 'practice_logo', label: 'Practice logo' },
  { value: 'practice_name', label: 'Practice name' },
  { value: 'form_title', label: 'Title and intro' },
  { value: 'kivo_branding', label: '“Powered by Kivo”' },
  { value: 'hipaa_badge', label: 'Built for HIPAA badge' },
  { value: 'privacy_note', label: 'Privacy note' },
] as const

/**
 * Derived from the list, so the keys and the items can't drift apart.
 */
export type ShowKey = (typeof SHOW_ITEMS)[number]['value']

/** For what the form's theme leaves open. */
export interface ShowDefaults {
  practiceBranding: boolean
  poweredBy: boolean
  hipaaBadge: boolean
  hasLogo: boolean
  practiceName: string
}

interface ShowState {
  on: boolean
  /** For this form, rather than by default. */
  chosen?: boolean
  note?: string | undefined
  /** Turns the switch on for good, where its default covers only some places. */
  offer?: string | undefined
}

const NO_LOGO = 'No logo yet: its initials show instead. Add one in Settings › Brand.'
const NEEDS_BAA = 'Shows once your BAA is accepted.'

export const setShow = (theme: ThemeSpec, key: ShowKey, on: boolean | undefined): ThemeSpec =>
  setThemeValue(theme, `show.${key}`, on)

/**
 * Called only when the form has a choice of its own. With the form on and the brand off, it says
 * that the brand is off for the other forms.
 */
function poweredByNote(chosen: boolean, brand: boolean): string {
  if (chosen === brand) return 'Set for this form. Settings › Brand is the same.'
  return `This form only. Settings › Brand is ${brand ? 'on' : 'off'} for your other forms.`
}

/**
 * Works out how one switch stands and what is said beside it. A choice in the form's theme wins
 * over the defaults; without one, `chosen` stays unset or false.
 */
export function showState(theme: ThemeSpec, key: ShowKey, defaults: ShowDefaults): ShowState {
  const choice = theme.show?.[key]
  // Tests the type and not the value, since an explicit false is a choice as well and must not
  // fall back to the default.
  const chosen = typeof choice === 'boolean'
  switch (key) {
    case 'practice_logo':
    case 'practice_name': {
      // Only the logo can have this note. It is given whether the switch is on or off.
      const note = key === 'practice_logo' && !defaults.hasLogo ? NO_LOGO : undefined
      if (chosen) return { on: choice, chosen, note }
      if (!defaults.practiceBranding) return { on: false, note }
      // A note at this point means that the logo is missing. Then that is said instead of where
      // the branding shows, and no offer is made.
      return note
        ? { on: true, note }
        : { on: true, note: 'On your link. Website forms don’t show it yet.', offer: 'Show on website forms too' }
    }
    case 'form_title':
      return { on: choice ?? true, chosen }
    case 'privacy_note': {
      // A blank name would leave a hole in the quoted sentence.
      const reader = defaults.practiceName.trim() || 'the practice'
      return { on: choice ?? true, chosen, note: `“Private. Only ${reader} can read this.” On your link.` }
    }
    case 'kivo_branding':
      return chosen
        ? { on: choice, chosen, note: poweredByNote(choice, defaults.poweredBy) }
        : { on: defaults.poweredBy, note: 'Follows Settings › Brand.' }
    case 'hipaa_badge':
      if (chosen)
        return { on: choice, chosen, note: choice ? `${NEEDS_BAA} On your link it sits in the footer.` : undefined }
      // Off by default needs no note; the BAA matters only once the badge is meant to show.
      if (!defaults.hipaaBadge) return { on: false }
      return {
        on: true,
        note: `On website forms. Your link leaves it out unless you turn it on. ${NEEDS_BAA}`,
        offer: 'Show on your link too',
      }
  }
}

/** "hides practice name, privacy note" */
export function showSummary({ show }: ThemeSpec): string | null {
  // Counts only what this form turns off itself. An item that is off by default has no false here
  // and isn't named.
  const hidden = SHOW_ITEMS.filter(({ value }) => show?.[value] === false)
  // Labels are fitted into the middle of a sentence: the curly quotes go and the case is lowered,
  // so “Powered by Kivo” reads as powered by kivo.
  const names = hidden.map(({ label }) => label.replace(/[“”]/g, '').toLowerCase())
  return names.length > 0 ? `hides ${names.join(', ')}` : null
}
