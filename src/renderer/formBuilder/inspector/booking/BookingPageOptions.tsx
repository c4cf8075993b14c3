/*
 * Edits the visit types, video link and accent colour of a booking step, which apply to linked
 * calendars and own hours alike. It holds no state: each change builds a new config and passes it
 * to onChange.
 */
import { LEGACY_DEFAULT_ACCENT } from '#shared/formspec/formDefaults.ts'
import { VIDEO_LINK_MAX } from '#shared/schedule/videoLink.ts'
import { ColorField, TextField, TicksField } from '#ui/panel/PanelFields.tsx'

import {
  SAMPLE_VIDEO_LINK,
  setVisitType,
  videoLinkProblem,
  visitTypesOf,
  type BookingFieldsProps,
} from './bookingProperties.ts'

const STANDARD_COLOR = '#1F7A74'

const VISIT_OPTIONS = [
  { value: 'in_person', label: 'In person' },
  { value: 'virtual', label: 'Video' },
] as const

/** What the step has of its own even when its hours come from a calendar. */
export function BookingPageOptions({ config, onChange }: BookingFieldsProps) {
  const types = visitTypesOf(config)
  // Clearing the link or the colour hands up a copy without the key, so no empty value is stored.
  const { video_link: link, ...withoutLink } = config
  const { accent_color: color, ...withoutColor } = config
  // A stored colour equal to the old default is shown as the form's colour, whatever its letter
  // case. It can still be reset, because canReset looks at the stored value.
  const isOwnColor = !!color && color.toUpperCase() !== LEGACY_DEFAULT_ACCENT
  // A phone visit type has no tick box here, so it is filtered from the ticked ones. A link of
  // spaces alone counts as cleared.
  return (
    <>
      <TicksField
        atLeastOne
        label="Visit types clients choose from"
        hint={types.length > 1 && 'Clients pick one when they book.'}
        options={VISIT_OPTIONS}
        ticked={types.filter((type) => type !== 'phone')}
        onChange={(type, on) => onChange(setVisitType(config, type, on))}
      />
      {types.includes('virtual') && (
        <TextField
          code
          label="Your video link"
          maxLength={VIDEO_LINK_MAX}
          placeholder={SAMPLE_VIDEO_LINK}
          error={videoLinkProblem(config) ?? (!link && 'Clients won’t see Video until you add your link.')}
          hint="Shown to clients who book a video visit, once they’ve booked."
          value={link ?? ''}
          onChange={(text) => onChange(text.trim() ? { ...config, video_link: text.trim() } : withoutLink)}
        />
      )}
      <ColorField
        label="Colour"
        hint={isOwnColor ? 'Own colour for the selected day and time' : 'Uses the form’s colour'}
        resetWords="Use the form’s colour"
        canReset={!!color}
        standard={STANDARD_COLOR}
        value={isOwnColor ? color : undefined}
        onChange={(accent_color) => onChange(accent_color ? { ...config, accent_color } : withoutColor)}
      />
    </>
  )
}
