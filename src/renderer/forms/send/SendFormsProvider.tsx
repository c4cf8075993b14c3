/*
 * Lets any component below it open the send sheet through context, and holds the one request that
 * decides whether the sheet is shown. `open` sets the request, closing clears it, and a finished
 * send clears it, tells other pages and goes to the new send's page. The sheet and the code behind
 * `toFillOut` are imported only when first needed.
 */
import { lazy, Suspense, useMemo, useState, type ReactNode } from 'react'

import { SendFormsContext, type SendForms, type SendFormsRequest } from '#renderer/data/clients/useSendForms.ts'
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { FORMS_SENT_CHANGED_EVENT } from '#renderer/forms/sent/useSentList.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { PartGuard } from '#renderer/frame/shell/PartGuard.tsx'

/**
 * `lazy` expects a default export, so the named one is wrapped in an object.
 */
const SendFormsSheet = lazy(async () => ({ default: (await import('./SendFormsSheet.tsx')).SendFormsSheet }))

type SendFormsProviderProps = Pick<ShellProps, 'admin' | 'practiceName' | 'onNavigate'> & { children: ReactNode }

export function SendFormsProvider({ admin, practiceName, onNavigate, children }: SendFormsProviderProps) {
  // Null means no sheet.
  const [request, setRequest] = useState<(SendFormsRequest & { key: number }) | null>(null)
  const canSend = admin && kivoConfig.practiceScope
  // Stays the same object until `canSend` changes, so opening or closing the sheet doesn't
  // re-render everything that reads the context.
  const sendForms = useMemo<SendForms>(
    () => ({
      canSend,
      // Does nothing without the right to send. The fresh key remounts the sheet for each request,
      // which matters because it reads the contact into its state only once.
      open: (preset) => void (canSend && setRequest({ ...preset, key: Date.now() })),
      toFillOut: async (...given) => (await import('./formsToFillOut.ts')).formsToFillOut(...given),
    }),
    [canSend],
  )

  function finish(id: string) {
    setRequest(null)
    tellPages(FORMS_SENT_CHANGED_EVENT, id)
    onNavigate(`/forms/sent/${encodeURIComponent(id)}`)
  }

  return (
    <SendFormsContext value={sendForms}>
      {children}
      {request && (
        <PartGuard key={request.key} label="Sending forms">
          <Suspense>
            <SendFormsSheet
              preset={request}
              practiceName={practiceName}
              onClose={() => setRequest(null)}
              onSent={finish}
            />
          </Suspense>
        </PartGuard>
      )}
    </SendFormsContext>
  )
}
