import { beforeEach, expect, test, vi } from 'vitest'

import { START_PAGE } from '#main/core/desktop/appPage.ts'
import { installRuntime, type Runtime } from '#main/core/runtime.ts'
import { declared } from '#shared/ipcChannels/declared.ts'
import type { Sender, ShellPage } from '#shell/api.ts'

import { checked, strings } from './handlers.ts'
import type { IpcHandler, IpcRegistry } from './ipcRegistry.ts'
import { registerIpcHandlers, type HandlerTable } from './registerIpcHandlers.ts'
import { guardIpcHandle } from './senderGuard.ts'

const screens: Sender = { page: {} as ShellPage, url: `${START_PAGE}#/faxes` }

let channels: Map<string, IpcHandler>
let warnings: unknown[]
let keysOpen: boolean
let idleLocked: () => Promise<boolean>

beforeEach(() => register())

function register(handlers: HandlerTable = {}) {
  channels = new Map()
  warnings = []
  keysOpen = false
  idleLocked = async () => false
  // `packaged` turns the strict check of channel names off; `listen` is there because registering
  // also subscribes to call traces.
  installRuntime({ packaged: true, shell: { listen: () => () => {} } } as unknown as Runtime)

  const registry: IpcRegistry = { handle: (channel, handler) => void channels.set(channel, handler) }
  const warn = (...entry: unknown[]) => void warnings.push(entry)
  // Installed before the gate, so the sender is checked first and an unknown page learns nothing
  // about the keys.
  guardIpcHandle(registry, warn)
  // The arrow around `idleLocked` looks the variable up on each call; passing its value would fix
  // the first one, and later assignments would have no effect.
  const questions = { mayRead: async () => keysOpen, idleLocked: () => idleLocked() }
  // Every channel is called below, including the one that erases this computer, so none has its real handler.
  const played = Object.fromEntries(
    declared.filter(({ kind }) => kind === 'call').map(({ name }) => [name, () => null]),
  )
  registerIpcHandlers(registry, questions, { warn, info: () => {} }, [{ ...played, ...handlers }])
}

/**
 * Turns the outcome into a text so that all channels can be compared. Calls pass no argument.
 */
async function answerOf(channel: string, from = screens): Promise<string> {
  try {
    await channels.get(channel)?.(from, undefined)
    return 'answered'
  } catch (error) {
    return error instanceof Error ? error.message : 'not an error'
  }
}

/**
 * Gives the names of the channels that failed with exactly this message, in the order they were
 * registered.
 */
async function refusedWith(message: string, from = screens): Promise<string[]> {
  const answers = await Promise.all([...channels.keys()].map(async (name) => [name, await answerOf(name, from)]))
  return answers.flatMap(([name = '', answer]) => (answer === message ? [name] : []))
}

test('before the keys are open, exactly the 91 channels that need to be are reached', async () => {
  const refused = await refusedWith('VAULT_LOCKED')
  // Changes whenever a call channel that works without open keys is added or removed. A new
  // channel that needs the keys raises both sides and leaves it as it is.
  expect(channels.size - refused.length).toBe(91)
  expect(warnings).toContainEqual(['ipc_refused_vault_locked', { channel: 'messages:send', why: 'vault' }])
  keysOpen = true
  expect(await refusedWith('VAULT_LOCKED')).toEqual([])
})

test.each([
  { why: 'the call card', url: 'https://card.kivo.invalid/index.html' },
  { why: 'the development server, in a packaged build', url: 'http://127.0.0.1:5174/' },
  { why: 'another page of the host', url: START_PAGE.replace('index', 'print') },
  { why: 'a page without an address', url: '' },
])('nothing answers $why', async ({ url }) => {
  // With the keys open and the idle lock down, only the sender is left as a reason to refuse.
  keysOpen = true
  expect(await refusedWith('Untrusted sender', { ...screens, url })).toHaveLength(channels.size)
})

test.each([
  { why: 'is up', locked: async () => true },
  { why: 'can’t be asked', locked: async () => Promise.reject(new Error('no lock service')) },
])('payments stay shut while the idle lock $why, even with open keys', async ({ locked }) => {
  keysOpen = true
  idleLocked = locked
  const refused = await refusedWith('VAULT_LOCKED')
  // Equality also proves that no other channel is shut by the idle lock.
  expect(refused).toEqual([...channels.keys()].filter((name) => /^(payments|contactPayments):/.test(name)))
  expect(refused).toContain('payments:capability')
})

test('what a page sends reaches only a handler that checks it', async () => {
  const run = vi.fn<(argument: unknown) => void>()
  register({ FAX_LIST: run, FAX_GET: checked(strings('faxId'), ({ faxId }) => run(faxId)) })
  // Has to follow `register`, which closes the keys again.
  keysOpen = true
  await channels.get('fax:list')?.(screens, { faxId: 'f1' })
  await channels.get('fax:get')?.(screens, { faxId: 'f1' })
  await expect(channels.get('fax:get')?.(screens, { faxId: 5 })).rejects.toThrow('expected string')
  // The handler without a schema got undefined although the page sent a record, and the refused
  // call with 5 left no entry.
  expect(run.mock.calls.map(([argument]) => argument)).toEqual([undefined, 'f1'])
})
