/*
 * Joins the parts of the day's summary into one line, separated by dots.
 */
import { Fragment } from 'react'

import type { SummaryPart } from '#renderer/today/day/dayModel.ts'

function Part({ n, text, tone }: SummaryPart) {
  if (n === null) return text
  // A bar marks the number's place: "You have|calls" with 3 reads "You have 3 calls". Without it
  // the number leads.
  const [before, after] = text.includes('|') ? text.split('|') : ['', text]
  return (
    <>
      {before} <strong data-tone={tone}>{n}</strong> {after}
    </>
  )
}

export const Summary = ({ parts }: { parts: readonly SummaryPart[] }) => (
  <p className="kivo-today__summary">
    {parts.map((part, index) => (
      <Fragment key={part.text}>
        {index > 0 && ' · '}
        <Part {...part} />
      </Fragment>
    ))}
  </p>
)
