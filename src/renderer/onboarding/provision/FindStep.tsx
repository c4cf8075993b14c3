/*
 * Takes the country, area code and kind of number, starts a search with them and shows what it
 * finds. The filter belongs to the parent, which gets a complete new one on each edit, while the
 * search and the selected number live in the finder. Changing the filter doesn't search: that
 * takes Enter in the area code or the button, so the list may still show results of an earlier
 * filter.
 */
import { Button, Input, Select, Switch } from 'antd'

import { Row } from '#renderer/lineDialogs/FormParts.tsx'
import { NumberResults } from '#renderer/onboarding/number/NumberResults.tsx'
import { TOLL_FREE_CHOICE_NOTE } from '#renderer/onboarding/number/tollFreeNote.ts'
import type { NumberFinder } from '#renderer/onboarding/number/useNumberFinder.ts'
import { isTollFreeE164 } from '#shared/clients/phone.ts'
import { Banner } from '#ui/Banner.tsx'

export interface NumberFilter {
  country: 'US' | 'CA'
  /**
   * Up to three digits, or empty for no area code. The input strips the rest as it is typed or
   * pasted: "(773) 5" becomes "773".
   */
  areaCode: string
  tollFree: boolean
}

export const NO_FILTER: NumberFilter = { country: 'US', areaCode: '', tollFree: false }

/**
 * "as const" keeps the values as "US" and "CA", so the select's choice fits the filter's country
 * without a cast. It also makes the list read-only, hence the copy handed to the select.
 */
const COUNTRIES = [
  { value: 'US', label: '🇺🇸 US' },
  { value: 'CA', label: '🇨🇦 Canada' },
] as const

export interface FindStepProps {
  finder: NumberFinder
  filter: NumberFilter
  onFilter: (filter: NumberFilter) => void
  /** Only a practice with a local line: toll-free numbers send their 911 calls through it. */
  offersTollFree: boolean
}

export function FindStep({ finder, filter, onFilter, offersTollFree }: FindStepProps) {
  const { country, areaCode, tollFree } = filter
  // Enter can start a search while another one runs. The finder then ignores the older answer, so
  // the list shows the last search.
  const search = () => finder.search({ type: tollFree ? 'toll_free' : 'local', country, area_code: areaCode })
  // The note about toll-free numbers depends on the selected number as well, so it stays when the
  // switch is turned off with such a number still chosen.
  return (
    <>
      <Row>
        <Select
          aria-label="Country"
          options={[...COUNTRIES]}
          value={country}
          onChange={(next) => onFilter({ ...filter, country: next })}
        />
        <Input
          className="kivo-provision-wizard__area"
          aria-label="Area code"
          placeholder="Area code (e.g. 773)"
          inputMode="numeric"
          autoFocus
          value={areaCode}
          onChange={({ target }) => onFilter({ ...filter, areaCode: target.value.replace(/\D/g, '').slice(0, 3) })}
          onPressEnter={search}
        />
        {offersTollFree && (
          <label>
            <Switch
              size="small"
              aria-label="Toll-free"
              checked={tollFree}
              onChange={(on) => onFilter({ ...filter, tollFree: on })}
            />{' '}
            Toll-free
          </label>
        )}
        <Button type="primary" loading={finder.searching} onClick={search}>
          Search
        </Button>
      </Row>
      {(tollFree || isTollFreeE164(finder.selected)) && <Banner tone="info">{TOLL_FREE_CHOICE_NOTE}</Banner>}
      <NumberResults finder={finder} before={{ title: 'Search for available numbers by area code' }} />
    </>
  )
}
