import { Button } from 'antd'

import { Banner } from '#ui/Banner.tsx'
import { showWhenMounted } from '#ui/showWhenMounted.ts'

import type { NumberOrder } from './useNumberOrder.ts'

interface OrderProblemProps {
  order: NumberOrder
  onGoToSearch: () => void
}

/** Why the number wasn't ordered, with the way on. It stands below the button, which stays in view for another try. */
export const OrderProblem = (props: OrderProblemProps) =>
  props.order.refused && (
    <div ref={showWhenMounted}>
      <Problem {...props} />
    </div>
  )

function Problem({ order: { refused, clear }, onGoToSearch }: OrderProblemProps) {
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
