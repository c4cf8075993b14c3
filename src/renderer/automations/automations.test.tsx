/*
 * Drives the automations page through its rendered screen, against a bridge whose answers each
 * test supplies. `open` mounts the page under a small address holder that feeds each navigation
 * back in as the next sub path, and returns the paths visited. The tests then type and click, and
 * check the screen and what reached the fake bridge calls. Some keep the resolver of a save, so
 * that edits and switches can happen while it is still pending.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'

import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import type { AutomationDetail, AutomationSave } from '#shared/automations/automation.ts'
import type { JourneyDraft, JourneySaved, JourneySettings } from '#shared/automations/clientJourney.ts'
import { buildSpec } from '#shared/automations/flowSteps.ts'
import type { BuiltinAutomation } from '#shared/email/emailAutomations.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { AutomationsPage } from './AutomationsPage.tsx'

// Runs after a failed test too, so stubbed globals don't carry over into the next one.
afterEach(() => {
  resetPage()
  vi.unstubAllGlobals()
})

/**
 * Its id is the trigger form in `detail`, and its name is what the test of new automations picks
 * under Form.
 */
const FORM = { form_id: 'form', name: 'Contact us', question_count: 3, publishable: true }

/**
 * Makes one tag step per entry, with ids by position: three tags give s0, s1 and s2. Two copies of
 * a flow therefore share the id of a step at the same place, which is how an edit and a
 * colleague’s change can be matched.
 */
function detail(flowId: string, tags = ['New']): AutomationDetail {
  const steps = tags.map((tag, at) => ({ id: `s${at}`, type: 'action.tag', position: { x: 0, y: 0 }, data: { tag } }))
  const spec = buildSpec({ flowId, practiceId: 'p', name: 'Welcome', formId: 'form', steps, enabled: true })
  return {
    flow_id: flowId,
    name: 'Welcome',
    enabled: true,
    trigger_form_id: 'form',
    spec,
    branched: false,
    updated_at: null,
  }
}

type Automations = Partial<KivoBridge['formsAutomations']>

/**
 * A test names only the calls it cares about, and those replace the defaults one by one. `more` is
 * spread last, so a `formsAutomations` in it would replace the whole group.
 */
function open(subPath: string, formsAutomations: Automations, more: Parameters<typeof playKivo>[0] = {}) {
  playKivo({
    formsAutomations: {
      forms: async () => [FORM],
      runs: async () => ({ available: true, runs: [] }),
      ...formsAutomations,
    },
    ...more,
  })
  const paths: string[] = []
  function Address() {
    const [path, setPath] = useState(subPath)
    const props = {
      admin: true,
      session: { user_email: 'dana@example.com', practice_id: 'p', practice_name: 'Willow' },
      practiceName: 'Willow',
      subPath: path,
      onNavigate: (to: string) => {
        paths.push(to)
        // Leaves what follows the page’s own prefix: "/forms/automations/f1" becomes "f1", and
        // "/forms/automations" becomes an empty sub path.
        setPath(to.replace(/^\/forms\/automations\/?/, ''))
      },
    } as PageProps<'AutomationsPage'>
    return <AutomationsPage {...props} />
  }
  render(
    <KivoThemeProvider>
      <Address />
    </KivoThemeProvider>,
  )
  return paths
}

/**
 * `press` waits for its button to appear. `type` doesn’t wait, and throws unless exactly one field
 * has the label, so a test has to await the field first.
 */
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }))
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })

test('an automation that didn’t load can’t be edited, and one with branches only switched', async () => {
  // Only the first load fails. The retry, and any load after it, gets the automation with
  // branches.
  const get = vi.fn<() => Promise<AutomationDetail>>().mockRejectedValueOnce(new Error('offline'))
  get.mockResolvedValue({ ...detail('f1'), branched: true })
  open('f1', { get })
  await screen.findByText('It can’t be changed until it loads.')
  expect(screen.queryByText('Add step')).toBeNull()
  await press('Try again')
  await screen.findByText(/This automation has branches/)
  expect(screen.queryByText('Add step')).toBeNull()
  // The step is shown but locked, while the switch still works, because turning it on or off
  // leaves the branches alone.
  expect(screen.getByLabelText('Tag')).toHaveProperty('disabled', true)
  expect(screen.getByRole('switch')).toHaveProperty('disabled', false)
})

test('an automation with a step of a newer version is saved until somebody changes it', async () => {
  const stored = detail('f1', ['New'])
  // Puts in a step type that the editor isn’t expected to know. Loading it must not count as an
  // edit, so the page says Saved until the tag is typed over.
  stored.spec.nodes.push({ id: 'later', type: 'action.later', position: { x: 0, y: 0 }, data: {} })
  open('f1', { get: async () => stored })
  await screen.findByText('Saved')
  expect(screen.queryByText(/^Not saved yet/)).toBeNull()
  type('Tag', 'Couples')
  await screen.findByText(/^Not saved yet/)
})

test('Off waits for a slower save, needs no finished steps, and later saves keep it', async () => {
  const log: string[] = []
  // Each save stays pending until its entry here is called, which lets the test act in the middle
  // of one.
  const answers: (() => void)[] = []
  const save = (flowId: string, { enabled, spec }: AutomationSave) => {
    // The first node of a spec isn’t a tag step, so the first tag is at index 1.
    log.push(`save ${enabled} ${String(spec.nodes[1]?.data.tag)}`)
    return new Promise<AutomationDetail>((resolve) => answers.push(() => resolve(detail(flowId))))
  }
  // What a fresh load reports. Only `setEnabled` changes it, so a save that reads the automation
  // again sees the switch.
  let isOn = true
  const setEnabled = async (_flowId: string, enabled: boolean) => {
    log.push(`switch ${enabled}`)
    isOn = enabled
  }
  open('f1', { get: async (flowId) => ({ ...detail(flowId), enabled: isOn }), save, setEnabled })
  await screen.findByLabelText('Tag')
  type('Tag', 'Couples')
  await waitFor(() => expect(log).toEqual(['save true Couples']))
  // An empty tag leaves the step unfinished, and the switch is clicked while the first save is
  // still pending. The log must stay at one entry until that save is answered.
  type('Tag', '')
  fireEvent.click(screen.getByRole('switch'))
  expect(log).toHaveLength(1)
  await act(async () => answers[0]?.())
  await screen.findByRole('switch', { name: 'Automation is off' })
  expect(log).toEqual(['save true Couples', 'switch false'])
  // Turning it off went through although this step is still unfinished.
  screen.getByText('Add a tag.')
  type('Tag', 'Family')
  // Leaves the editor right after typing. The last edit must still be saved, and with the false
  // from the switch, not the true the editor opened with.
  await press(/Automations$/)
  await waitFor(() => expect(log.at(-1)).toBe('save false Family'))
})

test('an edit keeps what a colleague changed, leaves off what they turned off, and doesn’t bring back what they deleted', async () => {
  const saved: unknown[] = []
  const save = async (flowId: string, { name, enabled, spec }: AutomationSave) => {
    const tags = spec.nodes.slice(1).map(({ data }) => String(data.tag))
    saved.push([name, enabled, ...tags])
    return detail(flowId, tags)
  }
  // What the fake bridge holds now. The test changes it behind the editor’s back, and null means
  // the automation was deleted.
  let stored: AutomationDetail | null = detail('f2', ['New', 'Phone', 'Old'])
  open('f2', { get: async () => stored, save })
  const [first] = await screen.findAllByLabelText('Tag')
  // The colleague renames it, turns it off, changes the second tag and adds a fourth, all after
  // the editor loaded its copy.
  stored = { ...detail('f2', ['New', 'Email', 'Old', 'Theirs']), name: 'Hello', enabled: false }
  fireEvent.change(first as HTMLElement, { target: { value: 'Couples' } })
  await press(/^Remove.*3/)
  await screen.findByRole('switch', { name: 'Automation is off' })
  // Loaded were New, Phone, Old. Here the first became Couples and the third was removed; there
  // the second became Email and Theirs was added. Together that is Couples, Email, Theirs, in a
  // single save under the colleague’s name and off state.
  await waitFor(() => expect(saved).toEqual([['Hello', false, 'Couples', 'Email', 'Theirs']]))
  // The colleague’s step has to reach the editor as well, before the next edit starts from it.
  await screen.findByDisplayValue('Theirs')
  // The next edit finds nothing to merge with, so it must end in a message and not in a second
  // save.
  stored = null
  fireEvent.change(screen.getByDisplayValue('Couples'), { target: { value: 'Family' } })
  await screen.findByText('This automation was deleted.')
  expect(saved).toHaveLength(1)
})

test('the first save of a new automation keeps its editor, and the next "new" is another one', async () => {
  const saved: string[] = []
  const save = async (flowId: string) => {
    saved.push(flowId)
    return detail(flowId)
  }
  const paths = open('new', { save, list: async () => [] })
  const choose = async (label: string, option: string) => {
    // The antd select opens on mouse down, so a plain click event wouldn’t show its options.
    fireEvent.mouseDown(await screen.findByLabelText(label))
    fireEvent.click(await screen.findByTitle(option))
  }
  async function create() {
    await choose('Form', 'Contact us')
    await press('Add step')
    fireEvent.click(await screen.findByRole('menuitem', { name: /Add a tag/ }))
    fireEvent.change(await screen.findByLabelText('Tag'), { target: { value: 'New' } })
  }
  await create()
  // The address moves from "new" to the saved id exactly once, and the field checked next still
  // holds its tag.
  await waitFor(() => expect(paths).toEqual([`/forms/automations/${saved[0]}`]))
  expect(screen.getByLabelText('Tag')).toHaveProperty('value', 'New')
  await press(/Automations$/)
  await screen.findByText('No automations yet')
  await press('New automation')
  await create()
  await waitFor(() => expect(saved).toHaveLength(2))
  // Two different ids show that the second automation didn’t overwrite the first.
  expect(new Set(saved).size).toBe(2)
})

test('the journey keeps what is typed during a save, goes off whatever its draft holds, and follows a colleague’s switch', async () => {
  let stored: JourneySettings = {
    enabled: true,
    booking_form_id: 'gone',
    reply_subject: 'Hello',
    reply_body: 'Hi',
    assignee_sub: null,
    waiting_after_business_hours: 2,
    updated_at: null,
  }
  const sent: JourneyDraft[] = []
  // Replaced by every save, so it answers the latest one.
  let answer: () => void = () => {}
  const saveSettings = (draft: JourneyDraft) => {
    sent.push(draft)
    return new Promise<JourneySaved>((resolve) => {
      answer = () => {
        // The stored copy changes only once the save is answered, and comes back with its subject
        // trimmed: "Welcome " returns as "Welcome".
        stored = { ...stored, ...draft, reply_subject: draft.reply_subject.trim() }
        resolve({ ok: true, settings: stored })
      }
    })
  }
  open('journey', {}, { clientJourney: { getSettings: async () => stored, saveSettings } })
  await screen.findByLabelText('Subject')
  type('Subject', 'Welcome ')
  await press('Save')
  type('Message', 'Typed during the save')
  await waitFor(() => expect(sent).toHaveLength(1))
  await act(async () => answer())
  // The subject wasn’t touched during the save, so it takes the trimmed answer. The message was,
  // so it keeps what was typed.
  expect(screen.getByLabelText('Subject')).toHaveProperty('value', 'Welcome')
  expect(screen.getByLabelText('Message')).toHaveProperty('value', 'Typed during the save')

  // The switch sends the stored message "Hi" and not the emptied draft, so an unfinished draft
  // can’t keep the journey on.
  type('Message', '')
  fireEvent.click(screen.getByRole('switch'))
  await waitFor(() => expect(sent.at(-1)).toMatchObject({ enabled: false, reply_subject: 'Welcome', reply_body: 'Hi' }))
  await act(async () => answer())

  // A colleague turns it on again. Saving a new message must send that true, not the off state
  // this screen last set.
  stored = { ...stored, enabled: true }
  type('Message', 'Hello again')
  await press('Save')
  await waitFor(() => expect(sent.at(-1)).toMatchObject({ enabled: true, reply_body: 'Hello again' }))
})

test('the journey goes off although the person who got its inquiries has left', async () => {
  const stored: JourneySettings = {
    enabled: true,
    booking_form_id: 'page',
    reply_subject: 'Hello',
    reply_body: 'Hi',
    assignee_sub: 'left',
    waiting_after_business_hours: 2,
    updated_at: null,
  }
  // Refuses a draft that names an assignee, so the switch can only end up off if a draft without
  // one is sent.
  const saveSettings = async (draft: JourneyDraft): Promise<JourneySaved> =>
    draft.assignee_sub
      ? { ok: false, error: 'That person isn’t on your team anymore.', code: 'INVALID_ASSIGNEE' }
      : { ok: true, settings: { ...stored, ...draft } }
  open('journey', {}, { clientJourney: { getSettings: async () => stored, saveSettings } })
  fireEvent.click(await screen.findByRole('switch', { name: 'New client journey is on' }))
  expect(await screen.findByRole('switch', { name: 'New client journey is off' })).toBeTruthy()
})

test('a welcome packet without a packet isn’t turned on, and email that is paused shows as such', async () => {
  // The cast to `never` fits any type, so the fixture can leave out fields. Its empty settings
  // mean that the welcome packet has no packet picked.
  const builtin = (key: BuiltinAutomation['key'], on: boolean) =>
    ({ key, on, channels: { email: true, sms: false }, timing: {}, settings: {}, stops_when: [] }) as never
  const save = vi.fn<() => Promise<never>>()
  open(
    '',
    { list: async () => [] },
    {
      settings: { getSnapshot: async () => ({ flags: { email_enabled: true } }) as never },
      emailAutomations: {
        list: async () => ({
          state: 'ok',
          builtins: [builtin('welcome_packet', false), builtin('forms_reminder', true)],
        }),
        save,
      },
      emailSettings: {
        get: async () => ({
          state: 'ok',
          access: 'full',
          settings: { status: 'ready', sending_paused: true } as never,
        }),
      },
    },
  )
  fireEvent.click(await screen.findByRole('switch', { name: 'Welcome packet: off' }))
  await screen.findByText('Pick the packet to send, then turn it on.')
  expect(save).not.toHaveBeenCalled()
  // It is switched on, but paused email stops it, and the name of its button has to say so.
  await screen.findByRole('button', { name: 'Forms reminder, not working. Open' })
  screen.getByText('Email is paused')
})
