/*
 * Draws the progress and the result of a crisis test, one row for each contact. Results, names and
 * rows are matched by place, so the three must keep the same order. The box scrolls into view
 * again on each render, because its ref is a new function each time.
 */
import './crisisTest.css'
import { testPassed, testResultText } from '#shared/calls/crisis.ts'
import { CheckIcon, CircleIcon, XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

import type { CrisisTest } from './useCrisisTest.ts'

interface PersonProps {
  name: string
  result: string | undefined
  isCalled: boolean
  slow: boolean
}

/**
 * An undefined result means that none has come in yet. Such a row reads "waiting", or "no result
 * yet" once the test is slow, unless this person is being called now.
 */
function Person({ name, result, isCalled, slow }: PersonProps) {
  const passed = testPassed(result)
  const words = result !== undefined ? testResultText(result) : slow ? 'no result yet' : 'waiting'
  return (
    <li data-passed={result === undefined ? undefined : passed}>
      {result !== undefined ? (
        passed ? (
          <CheckIcon size={16} />
        ) : (
          <XIcon size={16} />
        )
      ) : isCalled ? (
        <KivoLoader size={16} label="Calling" />
      ) : (
        <CircleIcon size={16} />
      )}
      <span>
        <strong>{name}</strong>: {isCalled ? 'calling now…' : words}
      </span>
    </li>
  )
}

/** Names everyone whom the test calls, also those without a result. */
export function CrisisTestResults({ test, onCheckAgain }: { test: CrisisTest; onCheckAgain: () => void }) {
  const { results, contacts, current, status } = test.status
  // Takes the larger count, so nobody is dropped if the two differ. With 3 contacts and 2 names
  // there are 3 rows, and the last is called "Contact 3" unless its result brings a name.
  const count = Math.max(contacts, test.names.length)
  const passed = results.filter(({ result }) => testPassed(result)).length
  // The place of the row being called, counted from 0. With current at 0 and one result in, it is
  // 1, the second row, so a row with a result isn't marked as being called. When the test isn't
  // running, -1 matches no row.
  const called = status === 'running' ? Math.max(current, results.length) : -1
  return (
    <div
      key={test.id}
      className="kivo-crisis-test"
      role="status"
      ref={(box) => box?.scrollIntoView?.({ block: 'nearest' })}
    >
      <ul>
        {Array.from({ length: count }, (_, place) => (
          <Person
            key={place}
            name={results[place]?.name || test.names[place] || `Contact ${place + 1}`}
            result={results[place]?.result}
            isCalled={place === called}
            slow={test.slow}
          />
        ))}
      </ul>
      {status === 'done' &&
        (passed === count ? (
          <p data-passed>Test finished. Every contact confirmed.</p>
        ) : (
          <p>
            Test finished. {passed} of {count} confirmed. A real crisis call skips anyone who doesn’t press 1, then goes
            to 988.
          </p>
        ))}
      {test.slow && (
        <p>
          The test is taking longer than expected. <LinkButton onClick={onCheckAgain}>Check again</LinkButton>
        </p>
      )}
    </div>
  )
}
