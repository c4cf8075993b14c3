/*
 * Describes the entries of the builder's rail as data, and ties each section of the settings to a
 * tab and to an entry. `railItem` leads from a key to its entry, and `railOfSection` from a
 * section back to the entry that lists it; the hook for the builder's place uses both to move
 * around. A section is thus named in `TAB_OF` and again in the `sections` of an entry, and the two
 * have to agree on its tab.
 */
import type { RENDER_STATE } from '#renderer/formspec/edit/preview.ts'

export type BuilderView = keyof typeof RENDER_STATE
export type SettingsTab = 'form' | 'look' | 'sharing'

/** The tab on which each section of the settings stands. */
export const TAB_OF = {
  goes: 'form',
  name: 'form',
  after: 'form',
  automations: 'form',
  look: 'look',
  link: 'sharing',
  where: 'sharing',
} as const satisfies Record<string, SettingsTab>

export type SettingsSection = keyof typeof TAB_OF

interface RailItem {
  key: 'questions' | 'design' | 'after' | 'errors' | 'share' | 'settings'
  label: string
  title: string
  lede: string
  view: BuilderView
  /**
   * Without it, going to the entry leaves the current tab and the open sections as they were.
   */
  settings?: { tab: SettingsTab; sections: readonly SettingsSection[] }
}

export type RailKey = RailItem['key']

const QUESTIONS: RailItem = {
  key: 'questions',
  label: 'Questions',
  title: 'Questions',
  lede: 'Click a type to add it, or drag it onto the form.',
  view: 'form',
}

export const RAIL: readonly RailItem[] = [
  QUESTIONS,
  {
    key: 'design',
    label: 'Design',
    title: 'Design',
    lede: 'Colours, what shows on the form, and its button. Goes live when you publish.',
    view: 'form',
    settings: { tab: 'look', sections: ['look'] },
  },
  {
    key: 'after',
    label: 'After sending',
    title: 'After sending',
    lede: 'What clients see once the form is sent, or if it doesn’t send.',
    view: 'after',
    settings: { tab: 'form', sections: ['after'] },
  },
  {
    key: 'errors',
    label: 'Errors',
    title: 'Errors',
    lede: 'What clients see when an answer is missing, and what to fix before you publish.',
    view: 'errors',
  },
  {
    key: 'share',
    label: 'Share',
    title: 'Share and embed',
    lede: 'Its link, and the websites it’s on.',
    view: 'form',
    settings: { tab: 'sharing', sections: ['link', 'where'] },
  },
  {
    key: 'settings',
    label: 'Settings',
    title: 'Settings',
    lede: 'Who it goes to, its name, and what happens after a client sends it.',
    view: 'form',
    settings: { tab: 'form', sections: ['goes', 'name', 'automations'] },
  },
]

/**
 * An unknown key gives Questions, so callers never meet undefined.
 */
export const railItem = (key: string): RailItem => RAIL.find((item) => item.key === key) ?? QUESTIONS

/**
 * 'where' gives 'share', for example. A section that no entry lists would lead to 'settings'.
 */
export const railOfSection = (section: SettingsSection): RailKey =>
  RAIL.find(({ settings }) => settings?.sections.includes(section))?.key ?? 'settings'
