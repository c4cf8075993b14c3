import { Button } from 'antd'

import { Banner } from '#ui/Banner.tsx'

import type { NumberOrder } from './useNumberOrder.ts'

/** Why the number wasn't ordered, with the way on. */
export function OrderProblem({ order, onGoToSearch }: { order: NumberOrder; onGoToSearch: () => void }) {
  const { refused, clear } = order
  if (!refused) return null
  if (refused.code !== 'NUMBER_UNAVAILABLE') return <Banner tone="urgent">{refused.text}</Banner>
  return (
    <Banner
      tone="urgent"
      title="Number no longer available"
      onDismiss={clear}
      actions={
        <Button type="primary" size="small" onClick={onGoToSearch}>
          Search Again
        </Button>
      }
    >
      This number has expired. Available numbers are only held for a short time after searching.
    </Banner>
  )
}
