/*
 * Calls the methods that the main process offers to the screens with malformed arguments, and
 * checks what they answer before and after unlock. The list of methods comes from the channel
 * definitions themselves, so a new channel is tested without a change here. The order matters:
 * junk while unlocked, then a restart that locks the keys, and last the methods that end the
 * session. A second test checks the permissions of the page.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'

import { areas } from '#shared/ipcChannels/index.ts'

import { launchKivo } from './support/launch.ts'
import { PASSWORD } from './support/portal.ts'
import { signIn } from './support/signIn.ts'
import { run, serve } from './support/steps.ts'

/** After these nobody is signed in, or the screens are locked, so they come last. */
const ENDING = [
  'session.lockNow',
  'profile.signOutOthers',
  'account.requestClose',
  'account.requestDeletion',
  'auth.logout',
  'settings.eraseLocalData',
]

/**
 * Walks nested areas and joins their keys with dots, so lockNow inside session becomes
 * session.lockNow. An entry without a kind is taken as a further area, and kinds other than call
 * are left out.
 */
function methodsIn(area: object, path = ''): { name: string; safe: boolean }[] {
  return Object.entries(area).flatMap(([key, entry]: [string, object]) => {
    const name = path + key
    if (key === 'unbridged' || ENDING.includes(name)) return []
    if (!('kind' in entry)) return methodsIn(entry, `${name}.`)
    return entry.kind === 'call' ? [{ name, safe: 'safeBecause' in entry }] : []
  })
}
const methods = methodsIn(areas)
const names = methods.map(({ name }) => name)

/** The result of each method: the end of its error message, "answered", or "silent" when none answers for a minute. */
function answersTo(page: Page, asked: string[], parameters: string): Promise<Record<string, string>> {
  // Runs as text inside the page. The minute counts from the last answer of any method, so a slow
  // queue isn't taken for silence as long as it moves. Of an error only the part after the last
  // colon and space is kept: “Error: VAULT_LOCKED” gives VAULT_LOCKED.
  return page.evaluate<Record<string, string>>(`(async () => {
    const answerOf = async (name) => {
      const method = name.split('.').reduce((area, key) => area[key], kivo)
      return method(...${parameters}).then(() => 'answered', (error) => error.message.split(': ').at(-1))
    }
    let lastAnswer = Date.now()
    let watch
    const late = new Promise((done) => {
      watch = setInterval(() => Date.now() - lastAnswer > 60_000 && done('silent'), 500)
    })
    const asked = ${JSON.stringify(asked)}.map(async (name) => {
      const answer = await Promise.race([answerOf(name), late])
      lastAnswer = Date.now()
      return [name, answer]
    })
    const answers = await Promise.all(asked)
    clearInterval(watch)
    return Object.fromEntries(answers)
  })()`)
}

/**
 * Each value is source text for an argument list. JSON.parse matters for the prototype, since it
 * makes __proto__ an ordinary property, which a literal wouldn't.
 */
const JUNK = {
  'nothing at all': '[]',
  'wrong types': '[{ a: [null] }, 5, false, [[]], -1]',
  'paths and markup': `Array(5).fill("../../%2e%2e/'; DROP TABLE lines; --<img src=x>")`,
  'a prototype': `Array(5).fill(JSON.parse('{"__proto__":{"lineId":"x"},"constructor":{"prototype":{}}}'))`,
  'a huge text': '["x".repeat(300_000)]',
}

test('malformed arguments harm nothing, and before unlock only the allowed channels respond', async () => {
  const service = await serve()
  const kivo = await launchKivo({ service, sendsJunk: true })
  const { screen } = kivo
  const page = await signIn(kivo)
  // The keys must be open here, or VAULT_LOCKED would hide how a method treats the junk.
  await run(page, `lineKeys.initialize(${JSON.stringify(PASSWORD)})`)
  // Every file dialog is cancelled, so that each method has to answer.
  await Promise.all(names.flatMap(() => [kivo.desk.answer('files', []), kivo.desk.answer('savePath', null)]))

  for (const [kind, parameters] of Object.entries(JUNK)) {
    const answers = await answersTo(await screen(), names, parameters)
    const silent = names.filter((name) => answers[name] === 'silent')
    const locked = names.filter((name) => answers[name] === 'VAULT_LOCKED')
    // The kind is compared as well, so that a failure names the arguments that caused it.
    expect({ kind, silent, locked }).toEqual({ kind, silent: [], locked: [] })
  }

  // The keys come back from the keychain, and stay shut until the password is typed.
  await kivo.killApplication()
  await kivo.startAgain()
  const locked = await answersTo(await screen(), names, '[{}]')
  const reached = names.filter((name) => locked[name] !== 'VAULT_LOCKED')
  // Both lists keep the order of methods. A channel that answers while locked without a
  // safeBecause fails here, and so does one that has it but stays locked.
  expect(reached).toEqual(methods.flatMap(({ name, safe }) => (safe ? [name] : [])))

  // One at a time and in this order, asking for the screen again each time, as a method may have
  // replaced it.
  for (const name of ENDING) await answersTo(await screen(), [name], '[{}]')
  expect(await kivo.desk.windows()).toHaveLength(1)
})

test('the screens may use the microphone, but not the camera, screen capture or location', async () => {
  const service = await serve()
  const page = await (await launchKivo({ service })).screen()
  const allowed = ['microphone', 'speaker-selection', 'clipboard-write']
  const refused = ['camera', 'display-capture', 'geolocation', 'clipboard-read']
  // The filter keeps the order, so the result equals allowed only if everything in refused is
  // turned down.
  const open = `${JSON.stringify([...allowed, ...refused])}.filter((name) => document.featurePolicy.allowsFeature(name))`
  expect(await page.evaluate(open)).toEqual(allowed)
})
