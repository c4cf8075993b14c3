import './formattedReason.css'
import { Fragment } from 'react'

import { reasonItems } from './reasonItems.ts'

/** A carrier's reason for refusing a campaign, as a list where it is one. */
export function FormattedReason({ text }: { text: string }) {
  const items = reasonItems(text)
  if (!items)
    return (
      <p className="kivo-formatted-reason">
        <WithBold text={text} />
      </p>
    )
  return (
    <ul className="kivo-formatted-reason">
      {items.map((item, index) => (
        <li key={index}>
          <WithBold text={item} />
        </li>
      ))}
    </ul>
  )
}

/** Text between double asterisks is bold. */
const WithBold = ({ text }: { text: string }) =>
  text
    .split(/\*\*(.+?)\*\*/)
    .map((part, index) => (index % 2 ? <strong key={index}>{part}</strong> : <Fragment key={index}>{part}</Fragment>))
