/*
 * Holds the catalogue of what can be added to a form, and the search over it. Two small builders
 * make the entries, so that key, icon and element type fit together. The icon table also defines
 * the allowed icon names, which ties the catalogue to it at compile time.
 */
import type { PaletteItem as NewItem } from '#renderer/formspec/edit/newElements.ts'
import { searchFor } from '#shared/values/words.ts'
import {
  CalendarClockIcon,
  CalendarIcon,
  CalendarPlusIcon,
  CheckboxIcon,
  ClockIcon,
  CodeIcon,
  ContactCardIcon,
  DividerIcon,
  FileCheckIcon,
  FileIcon,
  HashIcon,
  HeadingIcon,
  InfoIcon,
  InputTextareaIcon,
  InputTextIcon,
  LayoutColumnsIcon,
  LayoutSectionIcon,
  MailIcon,
  MailPlusIcon,
  MapPinIcon,
  PersonIcon,
  PhoneIcon,
  PilcrowIcon,
  RadioIcon,
  SelectIcon,
  SignatureIcon,
  SpaceVerticalIcon,
  SquareCheckIcon,
  ToggleIcon,
  UploadIcon,
} from '#ui/icons/icons.ts'

/**
 * A new entry widens PaletteIcon and can then be used by an item. Removing one that an item still
 * names fails to compile.
 */
export const PALETTE_ICONS = {
  short: InputTextIcon,
  long: InputTextareaIcon,
  one: RadioIcon,
  several: SquareCheckIcon,
  dropdown: SelectIcon,
  date: CalendarIcon,
  time: ClockIcon,
  number: HashIcon,
  checkbox: CheckboxIcon,
  toggle: ToggleIcon,
  name: PersonIcon,
  phone: PhoneIcon,
  email: MailIcon,
  address: MapPinIcon,
  subscribe: MailPlusIcon,
  signature: SignatureIcon,
  consent: FileCheckIcon,
  pdf: FileIcon,
  file: UploadIcon,
  booking: CalendarClockIcon,
  heading: HeadingIcon,
  paragraph: PilcrowIcon,
  note: InfoIcon,
  divider: DividerIcon,
  spacer: SpaceVerticalIcon,
  section: LayoutSectionIcon,
  row: LayoutColumnsIcon,
  contact: ContactCardIcon,
  appointment: CalendarPlusIcon,
  html: CodeIcon,
}

export type PaletteIcon = keyof typeof PALETTE_ICONS

/**
 * The label and icon are what the tile shows; the key, type and variant come from NewItem.
 */
export interface PaletteItem extends NewItem {
  label: string
  icon: PaletteIcon
}

export interface PaletteGroup {
  title: string
  items: PaletteItem[]
}

/**
 * The icon's name doubles as the key, so an icon can serve only one plain item: item('short',
 * 'Short answer', 'text') has the key "short". Keys must differ, because the tiles are listed by
 * them and draggingKey is compared with them.
 */
const item = (key: PaletteIcon, label: string, type: NewItem['type']): PaletteItem => ({ key, label, icon: key, type })

/** Elements that belong together, which one click adds. */
const block = (icon: PaletteIcon, label: string): PaletteItem => {
  // The prefix keeps a block apart from a plain item with the same icon. For "contact" both key
  // and variant become "block_contact", while the type stays "section".
  const key = `block_${icon}`
  return { key, label, icon, type: 'section', variant: key }
}

/**
 * The order here is the order on screen, and PaletteTiles uses the titles as React keys, so they
 * must differ. Section, Row and the ready blocks share the type "section"; only the variant tells
 * them apart.
 */
export const PALETTE: readonly PaletteGroup[] = [
  {
    title: 'Answers',
    items: [
      item('short', 'Short answer', 'text'),
      item('long', 'Long answer', 'textarea'),
      item('one', 'One choice', 'radio'),
      item('several', 'Several choices', 'checkbox_group'),
      item('dropdown', 'Dropdown', 'select'),
      item('date', 'Date', 'date'),
      item('time', 'Time', 'time'),
      item('number', 'Number', 'number'),
      item('checkbox', 'Checkbox', 'checkbox'),
      item('toggle', 'Yes or no', 'toggle'),
    ],
  },
  {
    title: 'About the person',
    items: [
      item('name', 'Name', 'name'),
      item('phone', 'Phone', 'phone'),
      item('email', 'Email', 'email'),
      item('address', 'Address', 'address'),
      item('subscribe', 'Subscribe', 'subscribe'),
    ],
  },
  {
    title: 'Sign and upload',
    items: [
      item('signature', 'Signature', 'signature'),
      item('consent', 'Agree to terms', 'consent'),
      item('pdf', 'Read and accept a PDF', 'pdf_document'),
      item('file', 'File or photo', 'file'),
    ],
  },
  { title: 'Booking', items: [item('booking', 'Booking calendar', 'scheduling')] },
  {
    title: 'Layout',
    items: [
      item('heading', 'Heading and text', 'heading'),
      item('paragraph', 'Text', 'paragraph'),
      item('note', 'Note', 'callout'),
      item('divider', 'Divider', 'divider'),
      item('spacer', 'Space', 'spacer'),
      item('section', 'Section', 'section'),
      { ...item('row', 'Row', 'section'), variant: 'row' },
    ],
  },
  {
    title: 'Ready blocks',
    items: [block('contact', 'Contact (email and phone)'), block('appointment', 'Appointment request')],
  },
]

/** A group whose title matches stays whole. */
export function filterPalette(query: string): readonly PaletteGroup[] {
  const matches = searchFor(query)
  return PALETTE.flatMap(({ title, items }) => {
    // If the query matches the title "Layout", its seven items stay, whatever their labels.
    // Otherwise each label is tested by itself.
    const kept = matches([title]) ? items : items.filter(({ label }) => matches([label]))
    // An empty array vanishes in flatMap, so a group with nothing left loses its title too. If no
    // group is left, PaletteTiles shows its message.
    return kept.length > 0 ? { title, items: kept } : []
  })
}
