import { useState } from 'react'

import { setQuery } from '#renderer/data/reading/queryClient.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { BlockSource } from '#shared/calls/callHistory.ts'
import { formatPhone, toE164 } from '#shared/clients/phone.ts'
import { useToast } from '#ui/useToast.ts'

import { ConfirmBlockDialog, type BlockTarget } from './ConfirmBlockDialog.tsx'

export const BLOCKED_NUMBERS_KEY = ['calls', 'blocked', 'numbers'] as const

/** Asks, then blocks a number on every line and says how that went. Render `dialog` somewhere. */
export function useConfirmBlock(source: BlockSource, onBlocked?: (phone: string) => void) {
  const toast = useToast()
  const [target, setTarget] = useState<BlockTarget | null>(null)

  const block = useAction((phone: string) => window.kivo.blockedNumbers.block(wholeNumber(phone), source), {
    check: BLOCKED_NUMBERS_KEY,
    failure: 'Couldn’t block the number. Nothing changed. Try again.',
    keyOf: (phone) => phone,
    onDone(list, phone) {
      setQuery(BLOCKED_NUMBERS_KEY, list)
      toast.success(`${formatPhone(phone)} is blocked on every line`)
      onBlocked?.(phone)
    },
  })

  const dialog = target && (
    <ConfirmBlockDialog
      key={target.phone}
      {...target}
      onBlock={() => block.attempt(target.phone)}
      onClose={() => setTarget(null)}
    />
  )
  return { confirmBlock: (asked: BlockTarget) => setTarget(asked), dialog }
}

/** A number abroad can have ten digits too, and must not become someone's US number. */
export const wholeNumber = (phone: string): string =>
  phone.startsWith('+') ? `+${phone.replace(/\D/g, '')}` : toE164(phone)
