/*
 * Runs the two address dialogs against a fake service held in memory. Each test starts the service
 * with a list, breaks one part of it, works through the dialog as a user would, repairs the part
 * and tries again. The recorded calls then show what reached the service and how often.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { EmergencyAddresses, EmergencyAddressInput } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { E911LocationPanel } from './E911LocationPanel.tsx'
import { LineE911Modal } from './LineE911Modal.tsx'

// Takes back replaced globals, so that one test's fake service can't answer the next test.
afterEach(() => vi.unstubAllGlobals())

/**
 * The suggested address in both tests; the first test also types its values by hand.
 */
const FORM = {
  street_address: '9 Oak St',
  extended_address: '',
  locality: 'Salem',
  administrative_area: 'OR',
  postal_code: '97301',
}
const OFFICE = { id: 'office', text: '1 Elm St, Portland, OR 97205' }
const BRANCH = { id: 'branch', display_name: 'Branch', telnyx_number: '+15035550100' }
/**
 * One line for each outcome when a new default is sent out: Branch takes it, Annex rejects it,
 * `own` has an address already and `tollFree` has no local number. Only Branch should end up in
 * `setLines`.
 */
const LINES = [
  BRANCH,
  { ...BRANCH, id: 'refuses', display_name: 'Annex' },
  { ...BRANCH, id: 'own', emergency_address_id: 'elsewhere' },
  { ...BRANCH, id: 'tollFree', telnyx_number: '+18005550100' },
]

/**
 * The returned object is the one the fake reads from, so a test can flip `readable` or
 * `acknowledges` halfway through.
 */
function playService(start: Partial<EmergencyAddresses>) {
  const list: EmergencyAddresses = { addresses: [], default_id: null, suggested: FORM, acknowledged: false, ...start }
  const service = { list, readable: true, acknowledges: true, madeDefault: [] as unknown[], setLines: [] as string[] }
  playKivo({
    lineControls: {
      all: async () => LINES,
      // Hands out a copy, so that an address added later reaches the interface through its own
      // update or a new read, not through a shared object.
      emergencyAddresses: async () => (service.readable ? structuredClone(list) : Promise.reject(new Error('down'))),
      addEmergencyAddress: async (form: EmergencyAddressInput, makeDefault?: boolean) => {
        const address = { id: 'added', text: form.street_address }
        service.madeDefault.push(makeDefault)
        list.addresses.push(address)
        // Later reads then report the new default, as they would after a real change.
        if (makeDefault) list.default_id = address.id
        return { ok: true, address }
      },
      // Records a line only when the change goes through, so `setLines` doesn't contain refused
      // ones.
      setLineEmergency: async (id) =>
        id === 'refuses' ? Promise.reject(new Error('down')) : service.setLines.push(id),
      acknowledgeE911: async () => (service.acknowledges ? { acknowledged: true } : Promise.reject(new Error('down'))),
    },
  })
  return service
}
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

test('a branch address never becomes the practice default because the list couldn’t be read', async () => {
  const service = playService({ addresses: [OFFICE], default_id: OFFICE.id })
  // The office is the default, but the dialog can't find that out while reading fails.
  service.readable = false
  const onSave = vi.fn<(id: string | null) => Promise<void>>(async () => {})
  render(<LineE911Modal line={BRANCH} onCancel={() => {}} onSave={onSave} />, { wrapper: KivoThemeProvider })
  await screen.findByText('Couldn’t load your practice’s 911 addresses.')
  // Saying that no default is set would be a claim the failed read doesn't support.
  expect(screen.queryByText(/Not set yet/)).toBeNull()

  await press('Another address')
  await userEvent.type(screen.getByLabelText('Street address'), '9 Oak St')
  await userEvent.type(screen.getByLabelText('City'), 'Salem')
  await userEvent.type(screen.getByLabelText('State'), 'oregon')
  await userEvent.click(await screen.findByTitle('OR · Oregon'))
  await userEvent.type(screen.getByLabelText('ZIP code'), '97301')
  await press('Check and use')
  await screen.findByText('Couldn’t save the address')
  // No add request went out at all: without the list it is unknown whether the address should
  // become the default.
  expect(service.madeDefault).toEqual([])

  // The typed form is still there, so the same button is enough once reading works.
  service.readable = true
  await press('Check and use')
  await press('Save')
  // The office was already the default, so the branch address is added with false. No line is
  // changed directly, because saving goes through `onSave`.
  expect(service).toMatchObject({ madeDefault: [false], setLines: [] })
  expect(onSave).toHaveBeenCalledWith('added')
})

test('the first address reaches the lines that follow the default, and is added once if acknowledging fails', async () => {
  const service = playService({})
  service.acknowledges = false
  const onDone = vi.fn<() => void>()
  render(<E911LocationPanel onClose={() => {}} onDone={onDone} />, { wrapper: KivoThemeProvider })
  await screen.findByText('9 Oak St, Salem, OR 97301')
  await userEvent.click(screen.getByRole('checkbox'))
  await press('Save and continue')
  await screen.findByText('Couldn’t save. Try again.')
  // Annex is the line whose change is rejected, and the user is told its name.
  await screen.findByText(/may not have reached Annex\./)

  service.acknowledges = true
  await press('Save and continue')
  await waitFor(() => expect(onDone).toHaveBeenCalledOnce())
  // A single entry in `madeDefault` proves that the second save didn't add the address again.
  expect(service).toMatchObject({ madeDefault: [true], setLines: ['branch'] })
})
