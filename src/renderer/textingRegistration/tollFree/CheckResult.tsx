/*
 * Lists the results of the check made before a toll-free submission, with links to the sections
 * that need work. The number of failures sets the heading, the look and how urgently screen
 * readers announce the panel. byRank orders the checks, and CHECK_SECTION gives the element id to
 * scroll to.
 */
import './checkResult.css'
import { useCallback } from 'react'

import type { TollFreeCheck } from '#shared/lines/textingRegistration.ts'
import { AlertTriangleIcon, CheckIcon, XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { byRank, CHECK_SECTION } from './tollFreeRules.ts'

const MARKS = {
  pass: { Icon: CheckIcon, title: 'Passed' },
  warn: { Icon: AlertTriangleIcon, title: 'Check' },
  fail: { Icon: XIcon, title: 'Must fix' },
}

/**
 * Warnings don't count: one failure and two warnings give "Fix this before submitting", and
 * warnings alone give "Ready to submit".
 */
function titleOf(failures: number): string {
  if (failures === 0) return 'Ready to submit'
  return failures === 1 ? 'Fix this before submitting' : `Fix these ${failures} before submitting`
}

/**
 * Does nothing when no element on the page has that id.
 */
const goTo = (id: string) => document.getElementById(id)?.scrollIntoView({ behavior: 'smooth', block: 'start' })

/** What the service found. It takes the focus when it appears. */
export function CheckResult({ checks }: { checks: readonly TollFreeCheck[] }) {
  const failures = checks.filter(({ status }) => status === 'fail').length
  // The callback has to stay the same between renders. React calls a new ref function again, so an
  // inline one would pull the focus back on each render. The section's tabIndex of -1 is what lets
  // a script focus it.
  const focus = useCallback((panel: HTMLElement | null) => panel?.focus(), [])
  return (
    <section
      ref={focus}
      tabIndex={-1}
      className="kivo-check-result"
      data-failed={failures > 0}
      role={failures > 0 ? 'alert' : 'status'}
    >
      <strong>{titleOf(failures)}</strong>
      <ul>
        {byRank(checks).map(({ id, status, title, detail }) => {
          const { Icon, title: mark } = MARKS[status]
          // False for a passed check and undefined for one without a section; either way no link
          // is drawn.
          const section = status !== 'pass' && CHECK_SECTION[id]
          return (
            <li key={id} data-status={status}>
              <span role="img" aria-label={mark} title={mark}>
                <Icon size={16} />
              </span>
              <span>
                <strong>{title}. </strong>
                {detail}{' '}
                {section && (
                  <LinkButton label={`Go to it: ${title}`} onClick={() => goTo(section)}>
                    Go to it
                  </LinkButton>
                )}
              </span>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
