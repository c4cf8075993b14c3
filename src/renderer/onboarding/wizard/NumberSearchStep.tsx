/*
 * Searches for local numbers by country, area code, city, state and contained digits, and asks for
 * a display name once a number is selected. Country, area code and name belong to the wizard and
 * go up through onChange, while the other filters live in this step. Results and selection are
 * held by the finder, which is passed in, so NumberResults and the section for the chosen number
 * read the same state.
 */
import './numberSearchStep.css'
import { Button, Input, Select } from 'antd'
import { useState, type KeyboardEvent } from 'react'

import { Row } from '#renderer/lineDialogs/FormParts.tsx'
import { NumberResults } from '#renderer/onboarding/number/NumberResults.tsx'
import { callerIdPreview, isCallerIdCut } from '#renderer/onboarding/number/numberRules.ts'
import { TOLL_FREE_CHOICE_NOTE } from '#renderer/onboarding/number/tollFreeNote.ts'
import type { NumberFinder } from '#renderer/onboarding/number/useNumberFinder.ts'
import { formatPhone, isTollFreeE164 } from '#shared/clients/phone.ts'
import { US_STATES } from '#shared/values/usStates.ts'
import { Banner } from '#ui/Banner.tsx'
import { Field } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { CheckIcon, SearchIcon } from '#ui/icons/icons.ts'

import { StepHead } from './WizardFrame.tsx'
import type { WizardFields } from './wizardSteps.ts'

const optionsOf = (codes: readonly string[]) => codes.map((value) => ({ value, label: value }))
/**
 * Keyed by the country values below, so the chosen country picks its own list of states or
 * provinces.
 */
const PLACES = {
  // The phone companies list Puerto Rico apart.
  US: optionsOf(Object.keys(US_STATES).filter((code) => code !== 'PR')),
  CA: optionsOf('AB BC MB NB NL NS NT NU ON PE QC SK YT'.split(' ')),
}
const COUNTRIES = [
  { value: 'US', label: 'US' },
  { value: 'CA', label: 'Canada' },
] as const

/**
 * Strips everything but digits before cutting, so punctuation doesn't use up the limit: "(541)
 * 555" with a limit of 3 gives "541".
 */
const digits = (typed: string, most: number) => typed.replace(/\D/g, '').slice(0, most)

export interface NumberSearchStepProps {
  finder: NumberFinder
  fields: WizardFields
  onChange: (fields: Partial<WizardFields>) => void
}

export function NumberSearchStep({ finder, fields, onChange }: NumberSearchStepProps) {
  const { country, areaCode, displayName } = fields
  const { selected, searching } = finder
  // City, state and contained digits are lost when this step is unmounted. Country and area code
  // survive, because they are in the wizard's fields.
  const [city, setCity] = useState('')
  const [state, setState] = useState<string | null>(null)
  const [contains, setContains] = useState('')

  // Filters left empty are sent as empty strings. The city is trimmed only here, so that spaces
  // can be typed between words.
  const search = () =>
    finder.search({ type: 'local', country, area_code: areaCode, city: city.trim(), state: state ?? '', contains })

  function searchOnEnter(event: KeyboardEvent) {
    // The frame around the step also listens for Enter and skips events whose default was
    // prevented. Without this, Enter in a filter could both search and move the wizard on when a
    // number and name are already there.
    event.preventDefault()
    search()
  }

  // The area code takes the focus only while nothing is selected, so coming back with a chosen
  // number leaves it alone. The name field has no Enter handler of its own, so the key goes up to
  // the frame from there. A name of nothing but spaces shows no caller ID preview.
  return (
    <>
      <StepHead title="Find Your Number">
        Search by area code, city, or specific digits. Combine any filters you like.
      </StepHead>
      <div className="kivo-flow-stack">
        <Row>
          <Select
            aria-label="Country"
            options={[...COUNTRIES]}
            value={country}
            onChange={(next) => {
              // The state is reset along with the country, since its code belongs to the old list:
              // "OR" is no choice for Canada.
              onChange({ country: next })
              setState(null)
            }}
          />
          <Input
            className="kivo-number-search-step__area"
            aria-label="Area code"
            placeholder="Area code"
            inputMode="numeric"
            autoFocus={!selected}
            value={areaCode}
            onChange={({ target }) => onChange({ areaCode: digits(target.value, 3) })}
            onPressEnter={searchOnEnter}
          />
          <Input
            className="kivo-number-search-step__grows"
            aria-label="City"
            placeholder="City"
            value={city}
            onChange={({ target }) => setCity(target.value)}
            onPressEnter={searchOnEnter}
          />
          <Select
            className="kivo-number-search-step__state"
            aria-label="State"
            placeholder="State"
            allowClear
            showSearch={{ optionFilterProp: 'label' }}
            options={PLACES[country]}
            value={state}
            onChange={(code: string | undefined) => setState(code ?? null)}
          />
        </Row>
        <Row>
          <Input
            className="kivo-number-search-step__grows"
            aria-label="Contains digits"
            placeholder="Contains digits (e.g. 555)"
            inputMode="numeric"
            value={contains}
            onChange={({ target }) => setContains(digits(target.value, 7))}
            onPressEnter={searchOnEnter}
          />
          <Button type="primary" icon={<SearchIcon size={16} />} loading={searching} onClick={search}>
            Search
          </Button>
        </Row>
      </div>
      {isTollFreeE164(selected) && <Banner tone="info">{TOLL_FREE_CHOICE_NOTE}</Banner>}
      <NumberResults
        finder={finder}
        before={{
          title: 'Search for available numbers',
          text: 'Fill in any combination of filters above and hit Search',
        }}
      />
      {selected && (
        <section className="kivo-number-search-step__chosen" aria-label="Selected number">
          <p>
            <CheckIcon size={16} /> <strong>{formatPhone(selected)}</strong> Selected number
          </p>
          <Field required label="Line display name">
            {(control) => (
              <Input
                {...control}
                // Whoever chooses with the arrow keys is still on the way to the next number.
                autoFocus={!document.activeElement?.matches(':focus-visible')}
                maxLength={100}
                placeholder="e.g. Main Office, Dr. Rivera direct"
                value={displayName}
                onChange={({ target }) => onChange({ displayName: target.value })}
              />
            )}
          </Field>
          {displayName.trim() && (
            <Hint>
              Caller ID preview: <code>{callerIdPreview(displayName)}</code>{' '}
              {isCallerIdCut(displayName) && '(truncated)'}
            </Hint>
          )}
        </section>
      )}
    </>
  )
}
