/*
 * Edits a line's name and time zone, with a carrier repair and a texting status check beside them.
 * The form compares its fields with the line as it stood on opening and saves only the
 * differences, while the heading and the status card follow the current line prop. Opening it also
 * starts a quiet status check for some lines. Changes are reported through onChanged, so that the
 * owner can pass down a newer line.
 */
import { Button, Input, Select } from 'antd'
import { useEffect, useEffectEvent, useState } from 'react'

import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { CNAM_MAX } from '#renderer/frame/practice/callerIdRules.ts'
import { Box, ControlRow } from '#renderer/lineDialogs/FormParts.tsx'
import { UNSURE_SAVE } from '#renderer/lineDialogs/unsureSave.ts'
import { SmsVerificationCard } from '#renderer/textingRegistration/status/SmsVerificationCard.tsx'
import { formatPhone, isTollFreeE164 } from '#shared/clients/phone.ts'
import { dots } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields, Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { useToast } from '#ui/useToast.ts'

import type { CardDialogProps } from './cardDialog.ts'

/**
 * Typed or pasted text is cut to this length at each change rather than refused.
 */
const NAME_MAX = 100

const zone = (value: string, label: string) => ({ value, label })
/**
 * Grouped options for the Select. withZone searches their values: America/Denver is found and the
 * list stays as it is, while a stored America/Puerto_Rico adds a group "Other" with the label
 * "America/Puerto Rico".
 */
const ZONES = [
  {
    label: 'US Time Zones',
    options: [
      zone('America/New_York', 'Eastern (New York, Miami, Atlanta)'),
      zone('America/Chicago', 'Central (Chicago, Dallas, Houston)'),
      zone('America/Denver', 'Mountain (Denver, Salt Lake City)'),
      // Arizona and Saskatchewan never change their clocks.
      zone('America/Phoenix', 'Mountain, no daylight saving (Phoenix)'),
      zone('America/Los_Angeles', 'Pacific (Los Angeles, San Francisco, Seattle)'),
      zone('America/Anchorage', 'Alaska (Anchorage)'),
      zone('Pacific/Honolulu', 'Hawaii (Honolulu)'),
    ],
  },
  {
    label: 'Canada Time Zones',
    options: [
      zone('America/Toronto', 'Eastern (Toronto, Ottawa, Montreal)'),
      zone('America/Winnipeg', 'Central (Winnipeg)'),
      zone('America/Regina', 'Central, no daylight saving (Regina)'),
      zone('America/Edmonton', 'Mountain (Edmonton, Calgary)'),
      zone('America/Vancouver', 'Pacific (Vancouver, Victoria)'),
      zone('America/Halifax', 'Atlantic (Halifax, Fredericton)'),
      zone('America/St_Johns', "Newfoundland (St. John's)"),
    ],
  },
]

/** A stored zone that isn't offered still shows. */
const withZone = (current: string | null) =>
  !current || ZONES.some(({ options }) => options.some(({ value }) => value === current))
    ? ZONES
    : [...ZONES, { label: 'Other', options: [zone(current, current.replaceAll('_', ' '))] }]

/** A line's name and time zone, and how its number stands with the carriers. */
export function LineSettingsModal({ line, admin, onClose, onChanged, onOpen }: CardDialogProps) {
  const toast = useToast()
  const [name, setName] = useState(line.display_name)
  const practiceZone = usePracticeZone()
  // Null until someone picks a zone. This keeps a zone that is merely shown apart from a chosen
  // one, and only a chosen one is saved.
  const [chosenZone, setZone] = useState<string | null>(null)
  // The line as it was at the first render; later props don't replace it. Were the name compared
  // with the current prop, a colleague's rename from "Desk" to "Reception" would make the
  // untouched "Desk" look like an edit and undo theirs.
  const [opened] = useState(line)
  // The || also passes over an empty stored zone and falls back to the practice's. That fallback
  // is for display: saving without a pick sends no timezone.
  const shownZone = chosenZone ?? (opened.timezone || practiceZone)
  // What wasn't changed here may have been changed by a colleague meanwhile.
  const changes = {
    ...(name.trim() !== opened.display_name && { display_name: name.trim() }),
    ...(chosenZone && { timezone: chosenZone }),
  }
  // Sends the differences as of the latest render: "Desk" changed to " Front desk " gives {
  // display_name: "Front desk" }. With no differences the Save button calls onClose instead, so no
  // request goes out, and a blank name disables the button.
  const save = useAction(() => window.kivo.lines.update(line.id, changes), {
    failure: 'Failed to update display name',
    codes: UNSURE_SAVE,
    check: onChanged,
    inline: true,
    onDone() {
      toast.success('Display name updated')
      onClose()
      onChanged()
    },
  })
  const repair = useAction(() => window.kivo.lines.repairNumber(line.id), {
    check: onChanged,
    failure: 'Repair failed',
    // The wording comes from the reply, so the toast tells what the repair reported.
    onDone: ({ message }) => toast.success(message),
  })
  // The check behind the card's refresh button, which passes force as true. Unlike the one on
  // opening, it drives the card's refreshing state and has a failure text.
  const refresh = useAction((force: boolean) => window.kivo.lines.refresh10dlc(line.id, force), {
    failure: 'Failed to check status',
    onDone: onChanged,
  })

  // An effect event reads the current line and onChanged without making them dependencies of the
  // effect below.
  const refreshOnce = useEffectEvent(() => {
    // Any non-empty campaign status counts here, whatever it says, and so does texting that is
    // already enabled. Toll-free numbers are left out in the next step.
    const isRegistered = line.campaign_status || line.sms_enabled
    if (isRegistered && !isTollFreeE164(line.telnyx_number))
      window.kivo.lines.refresh10dlc(line.id).then(onChanged, () => {
        // The card shows what was known before.
      })
  })
  // The empty list ties this to mounting. If it depended on the line, each check would call
  // onChanged, which can bring a new line and so start another check.
  useEffect(() => refreshOnce(), [])

  return (
    <Dialog
      title={
        <>
          Line Settings
          <span className="kivo-text-quiet kivo-line-dialog__line">
            {dots(line.display_name, formatPhone(line.telnyx_number))}
          </span>
        </>
      }
      width={560}
      onClose={onClose}
      busy={save.busy}
      error={save.error}
      action={{ label: 'Save', disabled: !name.trim(), onClick: Object.keys(changes).length > 0 ? save.run : onClose }}
    >
      <Fields>
        <Labelled label="Display name">
          <Input
            aria-label="Display name"
            autoFocus
            placeholder="e.g. Main Office"
            value={name}
            onChange={({ target }) => setName(target.value.slice(0, NAME_MAX))}
          />
          {name.trim() && (
            <Hint>
              Caller ID: <code>{name.slice(0, CNAM_MAX).toUpperCase()}</code>
              {name.length > CNAM_MAX && ' (truncated)'}
            </Hint>
          )}
        </Labelled>
        <Labelled label="Time zone">
          <Select
            aria-label="Time zone"
            showSearch={{ optionFilterProp: 'label' }}
            placeholder="Choose a time zone"
            options={withZone(shownZone)}
            value={shownZone}
            // Also for the one that is shown: a line without a zone begins with the practice's.
            onSelect={setZone}
          />
          <Hint>
            {opened.timezone || chosenZone
              ? 'Used for call routing schedules and after-hours auto-replies'
              : 'This line has no time zone yet. Choose the one that its schedules and auto-replies go by.'}
          </Hint>
        </Labelled>
        <Box>
          <ControlRow title="Repair number services" note="Re-configure voice, SMS, and caller ID on the carrier">
            <Button size="small" loading={repair.busy} onClick={repair.run}>
              Repair
            </Button>
          </ControlRow>
        </Box>
        <SmsVerificationCard
          line={line}
          admin={admin}
          refreshing={refresh.busy}
          onRefresh={() => refresh.run(true)}
          onSubmit={() => onOpen('registration')}
        />
      </Fields>
    </Dialog>
  )
}
