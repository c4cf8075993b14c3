/*
 * Renders the admin list over a fake bridge and checks that one form's pending change doesn't
 * block the same change on another.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { FormRow } from '#shared/forms/forms.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { MyFormsList } from './MyFormsList.tsx'

/**
 * The cast hides missing fields. Without is_enabled, both rows are drafts.
 */
const row = (id: string) =>
  ({ form_id: id, name: id, recipients: [], notify_emails: [], allowed_origins: [] }) as unknown as FormRow

test('a form’s menu also works while another form is being changed', async () => {
  // Never settles, so the first copy is still running when the second is asked for.
  const duplicate = vi.fn<(id: string) => Promise<never>>(() => new Promise(() => {}))
  playKivo({
    forms: { list: async () => ({ practice_slug: null, forms: [row('Intake'), row('Contact')] }), duplicate },
  })
  render(
    <KivoThemeProvider>
      <MyFormsList admin onNavigate={() => {}} />
    </KivoThemeProvider>,
  )
  for (const name of ['Intake', 'Contact']) {
    fireEvent.click(await screen.findByRole('button', { name: `More for ${name}` }))
    // The first menu may still be in the page, so more than one item can match; the Set below
    // ignores repeats.
    for (const item of await screen.findAllByRole('menuitem', { name: 'Duplicate' })) fireEvent.click(item)
  }
  await waitFor(() => expect(new Set(duplicate.mock.calls.flat())).toEqual(new Set(['Intake', 'Contact'])))
})
