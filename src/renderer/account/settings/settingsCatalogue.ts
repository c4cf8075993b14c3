/*
 * Holds the table of settings items and the rules that turn a tab name into an item, an item into
 * an address, and a chosen key into the section to show. sectionForTab reads what settingsPath
 * writes, so for items with a section the two must stay each other's inverse. visibleItems decides
 * what is listed and shownSection what opens; they differ for admin items, which a member can open
 * by a link but doesn't see listed.
 */
import type { SectionName } from '#renderer/frame/shell/sectionName.ts'

/** What decides whether an item is listed. Undefined while it isn't known yet. */
export interface SettingsFlags {
  admin: boolean
  email: boolean | undefined
  messaging: boolean
  payments: boolean | undefined
}

export interface SettingsItem {
  key: string
  label: string
  /** Null for an item that leads to another page. */
  section: SectionName | null
  /**
   * Must be in lower case, because visibleItems lowers the case of the search text and the label,
   * but not of the terms.
   */
  terms: string
  needs: keyof SettingsFlags | undefined
}

const item = (
  key: string,
  label: string,
  section: SectionName | null,
  terms: string,
  needs?: keyof SettingsFlags,
): SettingsItem => ({ key, label, section, terms, needs })

/**
 * Its item has no section, so settingsPath sends it to /lines and the settings don't open it as a
 * tab.
 */
export const PHONE_LINES = 'phone-lines'

// prettier-ignore
export const ITEMS: readonly SettingsItem[] = [
  item('profile', 'Profile', 'ProfileSection', 'name photo email mobile role'),
  item('sign-in', 'Sign-in and devices', 'SignInSection', 'password two-step passkey devices sign out lock'),
  item('notifications', 'Notifications', 'NotificationsSection', 'alerts quiet hours pause calls'),
  item('sounds', 'Sounds', 'SoundsSection', 'ringtone volume microphone speaker headset'),
  item('shortcuts', 'Keyboard shortcuts', 'ShortcutsSection', 'keys answer decline mute hold'),
  item('practice-details', 'Practice details', 'PracticeDetailsSection',
    'address business ein open hours closed days holidays time zone', 'admin'),
  item('brand', 'Brand', 'BrandSection', 'logo colour color', 'admin'),
  item('email', 'Email', 'EmailSettingsSection',
    'email set up domain kivo address sent allowance this month needs attention', 'email'),
  item('email-templates', 'Email templates', 'TemplatesSection', 'email templates directions superbill', 'email'),
  item('email-addresses', 'Email addresses', 'AddressesSection',
    'email addresses signature readers sender regular emails', 'email'),
  item('team', 'Team', 'TeamSection', 'invite people seats roles'),
  item('knowledge', 'What Kivo knows', 'KnowledgeSection',
    'ai receptionist knowledge services insurance answers faq website chat what it knows'),
  item(PHONE_LINES, 'Phone lines', null, 'numbers lines voicemail greeting ringing forwarding'),
  item('calling', 'Calling and texting', 'CallingSection',
    'quick replies texting 911 emergency address blocked numbers block'),
  item('messaging', 'Messaging', 'MessagingSection',
    'reminders appointment reminders quiet hours automatic texts email', 'messaging'),
  item('websites', 'Websites and chat', 'WebsiteChatSection', 'website chat widget chatbot embed code install domains'),
  item('payments', 'Payments', 'PaymentsSettings',
    'payments billing payouts stripe bank get paid set up payouts', 'payments'),
  item('security', 'Security', 'SecuritySection', 'two-step recovery activity audit approve phone'),
  item('data', 'Data and BAA', 'DataSection',
    'export baa subprocessors vendors data system retention erase terms privacy version updates overnight install ' +
    'restart appearance dark light mode login help support contact diagnostics'),
]

export const itemOf = (key: string | null): SettingsItem | undefined => ITEMS.find((one) => one.key === key)

/** Tab names that links in e-mails and notices still use. */
const OLD_TABS = new Map([
  ['account', 'profile'],
  ['business', 'practice-details'],
  ['replies', 'calling'],
  ['ai-knowledge', 'knowledge'],
  ['website-chat', 'websites'],
  ['chatbot', 'websites'],
  ['audio', 'sounds'],
  ['security', 'sign-in'],
  ['system', 'data'],
  ['practice-security', 'security'],
  ['reminders', 'messaging'],
  ['quiet-hours', 'messaging'],
])

/**
 * Old names win over current keys, so "security" gives sign-in although an item has that key, and
 * "practice-security" gives security. A Map lookup finds no inherited names, so a tab such as
 * "constructor" gives null.
 */
export const sectionForTab = (tab: string | null): string | null => OLD_TABS.get(tab ?? '') ?? itemOf(tab)?.key ?? null

/** The address of an item. The tab "security" is the old name of another section. */
export const settingsPath = (key: string): string =>
  key === PHONE_LINES ? '/lines' : `/settings?tab=${key === 'security' ? 'practice-security' : key}`

/**
 * An unknown flag hides the item like a false one. The text must occur in one piece: "quiet hours"
 * finds Notifications, "hours quiet" finds nothing. An empty search lets every label through,
 * since any string includes the empty one.
 */
export function visibleItems(flags: SettingsFlags, search: string): SettingsItem[] {
  const text = search.trim().toLowerCase()
  return ITEMS.filter(
    ({ needs, label, terms }) =>
      (!needs || flags[needs]) && (label.toLowerCase().includes(text) || terms.includes(text)),
  )
}

/** The section to show for a chosen key: another one if the practice lacks it, and none until that is known. */
export function shownSection(key: string, flags: SettingsFlags): string | null {
  const needs = itemOf(key)?.needs
  // Members who follow a link to an admin's section get its read-only view.
  if (!needs || needs === 'admin' || flags[needs]) return key
  // Unknown must be told apart from false here: with e-mail unread the key "email" gives null, and
  // once it is read as off, profile. Falling back too early would take the person away from a
  // section that the practice has.
  if (flags[needs] === undefined) return null
  return needs === 'messaging' ? 'calling' : 'profile'
}
