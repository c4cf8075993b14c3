import { PHONE_LINES, type SettingsItem } from './settingsCatalogue.ts'

const GENERAL = { key: 'general', label: 'General', sections: ['profile', 'notifications', 'sounds', 'shortcuts'] }

const SPINE_GROUPS = [
  GENERAL,
  {
    key: 'practice',
    label: 'Practice',
    sections: ['practice-details', 'brand', 'email', 'email-templates', 'email-addresses', 'websites'],
  },
  { key: 'knowledge', label: 'What Kivo knows', sections: ['knowledge'] },
  { key: 'lines', label: 'Lines', sections: ['calling', 'messaging', PHONE_LINES] },
  { key: 'team', label: 'Team', sections: ['team'] },
  { key: 'billing', label: 'Billing', sections: ['payments'] },
  { key: 'security', label: 'Security', sections: ['sign-in', 'security', 'data'] },
]

export interface SpineNavGroup {
  key: string
  label: string
  items: SettingsItem[]
}

export const groupOfSection = (key: string) => SPINE_GROUPS.find(({ sections }) => sections.includes(key)) ?? GENERAL

const eyebrowFor = (key: string) => (key === 'knowledge' ? 'Kivo · your AI receptionist' : groupOfSection(key).label)

/** The line above a section's title, unless it would repeat the title. */
export function eyebrowShown(key: string, label = ''): string | null {
  const eyebrow = eyebrowFor(key)
  return eyebrow.toLowerCase() === label.trim().toLowerCase() ? null : eyebrow
}

/** Sorts the visible items into the navigation column's groups, and drops the empty groups. */
export const spineNav = (visible: readonly SettingsItem[]): SpineNavGroup[] =>
  SPINE_GROUPS.map(({ key, label, sections }) => ({
    key,
    label,
    items: sections.flatMap((section) => visible.filter((item) => item.key === section)),
  })).filter(({ items }) => items.length > 0)

/** What a press on the group opens; it leaves the settings only if the group holds nothing else. */
export const groupTarget = ({ items }: SpineNavGroup): string =>
  items.find(({ key }) => key !== PHONE_LINES)?.key ?? PHONE_LINES
