/*
 * Shows where a number search stands: a loader while it runs, an empty state when there is nothing
 * to list, otherwise the numbers as radio cards. All of it is read from the finder, and the one
 * thing written back is the chosen number, through select.
 */
import './numberResults.css'
import type { ReactNode } from 'react'

import { formatPhone, isTollFreeE164 } from '#shared/clients/phone.ts'
import { MapPinIcon, PhoneIcon } from '#ui/icons/icons.ts'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import type { NumberFinder } from './useNumberFinder.ts'

export interface NumberResultsProps {
  finder: NumberFinder
  /** Shown before the first search. */
  before: { title: string; text?: string }
}

/**
 * This wrapper stays in place while its content changes, so aria-busy is set and cleared on the
 * same element.
 */
export const NumberResults = (props: NumberResultsProps) => (
  <div className="kivo-number-results" aria-busy={props.finder.searching}>
    <Results {...props} />
  </div>
)

function Results({ finder, before }: NumberResultsProps): ReactNode {
  const { state, numbers, selected, select } = finder
  if (state === 'searching')
    return (
      <p className="kivo-number-results__searching" role="status">
        <KivoLoader size={32} decorative delay={false} />
        Searching available numbers...
      </p>
    )
  // Besides a search without hits, this also covers a list whose last number was taken away by
  // dropSelected. The state is still "done" then, and the same text fits.
  if (numbers.length === 0) {
    // Needs no entry for "searching", which has returned above, so each state left has its text.
    const copy = {
      new: before,
      done: { title: 'No numbers found', text: 'Try a different area code, city, or broaden your search' },
      failed: { title: 'Couldn’t search for numbers', text: 'Check your connection and search again.' },
    }
    return <EmptyState icon={<PhoneIcon size={22} />} {...copy[state]} />
  }
  // The unformatted number is the option's value, because dropSelected compares the selection with
  // it. Formatting touches the label only.
  return (
    <>
      <p className="kivo-text-quiet kivo-number-results__head">
        <span role="status">{numbers.length === 1 ? '1 number found' : `${numbers.length} numbers found`}</span>
        {selected && <span className="kivo-number-results__selected">1 selected</span>}
      </p>
      <div className="kivo-number-results__list">
        <RadioCardGroup
          aria-label="Numbers"
          value={selected}
          onChange={select}
          options={numbers.map(({ number, region }) => ({
            value: number,
            label: formatPhone(number),
            description: region && (
              <>
                <MapPinIcon size={12} /> {region}
              </>
            ),
            meta: isTollFreeE164(number) ? 'Toll-Free' : 'Local',
          }))}
        />
      </div>
    </>
  )
}
