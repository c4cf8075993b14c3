/*
 * Edits opening hours, time zone, address, services and insurance in one form with one save
 * button. The edited values live in the parent: each control calls onChange and the new info comes
 * back as props. Saving writes to several records in turn: the time zone, the AI receptionist's
 * config, then, if wanted, the hours in call routing and auto-reply, and last the address.
 */
import { Checkbox, Input, Select } from 'antd'
import { useState } from 'react'

import type { Load } from '#renderer/data/reading/useLoad.ts'
import { Row } from '#renderer/lineDialogs/FormParts.tsx'
import type { LineZone } from '#renderer/lineDialogs/useLineZone.ts'
import { brandRegisteredNote } from '#renderer/onboarding/number/brandRegisteredNote.ts'
import type { ForwardingRule } from '#shared/lines/lineRouting.ts'
import type { AutoReplyRules } from '#shared/lines/lineSettings.ts'
import { DAY_KEYS, OPENING_TIMES, openingTimeLabel } from '#shared/lines/practiceHours.ts'
import { changedBusinessInfo, type BusinessDetails } from '#shared/practice/businessDetails.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { timezoneOptions } from '#shared/schedule/booking.ts'
import { andList, capitalize } from '#shared/values/words.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import { CardSave } from './CardSave.tsx'
import {
  endsTooEarly,
  modesOf,
  repliesOf,
  replyRules,
  routingRule,
  withOtherHours,
  withPracticeInfo,
  type EditedInfo,
  type InfoIn,
  type PracticeInfo,
} from './practiceInfo.ts'
import { INSURANCE_OPTIONS, SERVICE_OPTIONS, withoutDoubles } from './practiceOptions.ts'
import { savingIn, type CardProps } from './StoredForm.tsx'
import type { LineRecordLoad } from './useLineRecords.ts'

const DAYS = DAY_KEYS.map((value) => ({ value, label: capitalize(value) }))

export interface PracticeInfoCardProps extends CardProps<AiAssistantConfig> {
  info: PracticeInfo
  infoIn: InfoIn
  zone: LineZone
  business: Load<BusinessDetails>
  /**
   * Gates both the offer to change the other hours and the writing of them, so saving only an
   * address leaves routing and replies alone.
   */
  hoursEdited: boolean
  /** What keeps hours of its own. */
  rule: LineRecordLoad<ForwardingRule>
  replies: LineRecordLoad<Partial<AutoReplyRules>>
  /** Every change reaches the other cards at once. */
  onChange: (fields: EditedInfo) => void
}

/** The address belongs to the practice; the rest is kept with what the line's AI receptionist knows. */
export function PracticeInfoCard(props: PracticeInfoCardProps) {
  const { lineId, from, info, infoIn, zone, business, hoursEdited, rule, replies, onChange, onSaved } = props
  const { hours, street, city, state, postalCode } = info
  const stored = business.data
  // Only an explicit true locks the address fields; a record that is absent or lacks the flag
  // leaves them open.
  const registered = stored?.brand_registered === true
  const [changesOthers, setChangesOthers] = useState(true)
  // Worked out on each render from the loaded records and the hours in the form, so the checkbox
  // names just the places that saveOtherHours would write to.
  const others = withOtherHours(rule.data, replies.data, hours)
  const otherNames = [others.routing && 'call routing', others.replies && 'the after-hours reply'].filter(
    (name) => name !== false,
  )
  // Either false or the sentence to show. It marks both time pickers, fills the error line and
  // makes the save button refuse.
  const tooEarly = endsTooEarly(hours) && 'Pick a closing time after the opening time.'

  // The steps run one after another, and a failure stops the rest while earlier writes stay
  // stored. Pressing save again starts from the top.
  async function save() {
    const { lines } = window.kivo
    // Goes first because the hours mean nothing without their zone: if this fails, no hours have
    // been written yet.
    await zone.save()
    // infoIn is applied to the newest config, not the one the card opened with, so changes stored
    // in the meantime are the base for the edit.
    await from.save(
      (newest) => withPracticeInfo(newest, infoIn(newest)),
      (config) => lines.updateAiAssistant(lineId, config),
    )
    if (hoursEdited && changesOthers) await saveOtherHours()
    if (!stored) return
    // Blank fields are left out, so emptying a field doesn't erase the stored one. With street "1
    // Main St" and a city of two spaces, only the street goes on to the comparison.
    const address = Object.entries({ street, city, state, postal_code: postalCode }).filter(([, text]) => text.trim())
    const changes = changedBusinessInfo(stored, Object.fromEntries(address), { brandRegistered: registered })
    if (Object.keys(changes).length === 0) return
    await lines.saveBusinessInfo(changes)
    // Brings the loaded copy up to date, so the next save compares against what was just sent and
    // doesn't send it again.
    business.set({ ...stored, ...changes })
  }

  // Both edits take their modes or replies from the newest record and only the hours from the
  // form. The replies are written after the routing, so a failed routing write leaves them
  // untouched.
  async function saveOtherHours() {
    const { lines } = window.kivo
    if (others.routing) {
      await savingIn(rule)(
        (newest) => routingRule(newest, modesOf(newest), hours),
        (changed) => lines.updateForwarding(lineId, changed),
      )
    }
    if (others.replies)
      await savingIn(replies)(
        (newest) => replyRules(newest, repliesOf(newest), hours, true),
        (changed) => lines.updateAutoReply(lineId, changed),
      )
  }

  // The label is drawn from the hours themselves, so a stored time that isn't among the options
  // still reads as a time. Changing one edge keeps the days and the other edge.
  const time = (edge: 'start' | 'end', label: string) => (
    <Select
      aria-label={label}
      popupMatchSelectWidth={false}
      status={tooEarly ? 'error' : ''}
      options={OPENING_TIMES[edge].map((value) => ({ value, label: openingTimeLabel(value) }))}
      labelRender={() => openingTimeLabel(hours[edge])}
      value={hours[edge]}
      onChange={(next) => onChange({ hours: { ...hours, [edge]: next } })}
    />
  )
  // The cleaning runs on each keystroke, before the value reaches the parent. For the state,
  // "oregon" becomes "OR"; for the zip, letters and spaces vanish and ten characters remain at
  // most, enough for "97201-1234".
  const text = (name: 'street' | 'city' | 'state' | 'postalCode', label: string, clean = (typed: string) => typed) => (
    <Input
      aria-label={label}
      placeholder={label}
      disabled={registered}
      value={info[name]}
      onChange={({ target }) => onChange({ [name]: clean(target.value) })}
    />
  )
  // A preset is hidden when a chosen entry differs from it only in case: with "therapy" typed, a
  // preset "Therapy" isn't offered as well. A preset chosen exactly stays in the list. Entries are
  // trimmed and blank ones dropped before doubles are removed.
  const tags = (
    name: 'services' | 'insurance',
    label: string,
    options: typeof SERVICE_OPTIONS,
    placeholder: string,
  ) => (
    <Labelled label={label}>
      <Select
        mode="tags"
        aria-label={label}
        placeholder={placeholder}
        maxTagCount="responsive"
        options={options.filter(
          ({ value }) =>
            info[name].includes(value) || !info[name].some((one) => one.toLowerCase() === value.toLowerCase()),
        )}
        value={[...info[name]]}
        onChange={(list: string[]) =>
          onChange({ [name]: withoutDoubles(list.map((one) => one.trim()).filter(Boolean)) })
        }
      />
    </Labelled>
  )

  return (
    <>
      <Labelled label="Business hours">
        <Checkbox.Group
          options={DAYS}
          value={[...hours.days]}
          onChange={(days: string[]) => onChange({ hours: { ...hours, days } })}
        />
        <Row>
          {time('start', 'Opens')} to {time('end', 'Closes')}
          {zone.zone && (
            <Select
              aria-label="Time zone"
              popupMatchSelectWidth={false}
              options={timezoneOptions(zone.zone)}
              value={zone.zone}
              onChange={zone.choose}
            />
          )}
        </Row>
        <ErrorLine>{tooEarly}</ErrorLine>
        {hoursEdited && otherNames.length > 0 && (
          <Checkbox checked={changesOthers} onChange={({ target }) => setChangesOthers(target.checked)}>
            Use these hours for {andList(otherNames)} too. Otherwise the old ones stay there.
          </Checkbox>
        )}
      </Labelled>
      <Labelled label="Practice address">
        {business.failed ? (
          <LoadError what="your practice’s address" onRetry={business.reload} />
        ) : (
          <>
            <Hint>
              {registered
                ? brandRegisteredNote
                : 'Used for your texting registration when you set it up. AI can also share it with callers.'}
            </Hint>
            {text('street', 'Street address')}
            <div className="kivo-configure-line-step__place">
              {text('city', 'City')}
              {text('state', 'State', (typed) => typed.toUpperCase().slice(0, 2))}
              {text('postalCode', 'Zip', (typed) => typed.replace(/[^\d-]/g, '').slice(0, 10))}
            </div>
          </>
        )}
      </Labelled>
      {tags('services', 'Services offered', SERVICE_OPTIONS, 'Select or type custom services...')}
      {tags('insurance', 'Insurance accepted', INSURANCE_OPTIONS, 'Select or type custom providers...')}
      <CardSave
        label="Save Practice Info"
        savedText="Practice info saved"
        failure="Failed to save practice info. Please try again."
        refusal={tooEarly}
        write={save}
        onSaved={onSaved}
      />
    </>
  )
}
