// The pieces of a test with real audio: a desk whose lines ring, its call card, and outside phones.
import { chromium, type Page } from 'playwright-core'
import { expect, onTestFinished, vi } from 'vitest'

import type { ActiveCall } from '#shared/calls/calls.ts'
import { linesOf } from '#standin/lines.ts'
import type { StandinOptions } from '#standin/standin.ts'

import { launchKivo, type KivoOptions } from './launch.ts'
import { signIn, type WhoSignsIn } from './signIn.ts'
import { run, serve, soon, type Service } from './steps.ts'

export const FRONT_DESK = '+15035550110'
export const DANAS_LINE = '+15035550111'

export const sees = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor(soon)
export const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click(soon)

export async function linesLogIn({ world, telephony }: Service): Promise<void> {
  const lineIds = linesOf(world, 'willow', 'kivo:dana').map(({ id }) => id)
  await vi.waitFor(() => expect(telephony.linesOnline()).toEqual(lineIds.sort()), soon)
}

/** `prepare` changes the service before Kivo starts. */
export async function atARingingDesk(
  prepare?: (service: Service) => void,
  {
    livedIn = false,
    who,
    ...options
  }: Omit<KivoOptions, 'service'> & Pick<StandinOptions, 'livedIn'> & { who?: WhoSignsIn } = {},
) {
  const service = await serve({ livedIn })
  prepare?.(service)
  const kivo = await launchKivo({ service, ...options })
  const page = await signIn(kivo, who)
  await page.getByRole('navigation').first().waitFor(soon)
  // Only Dana’s practice has one.
  if (!who) await vi.waitUntil(service.hasPast, soon)
  await vi.waitUntil(() => service.telephony.linesOnline().length > 0 && service.signal.listening() === 1, soon)

  /** The page that the card shows now. The last call's may still be closing, with the same buttons on it. */
  const card = () =>
    vi.waitUntil(async () => {
      const windows = await kivo.desk.windows().catch(() => [])
      const shown = windows.find(({ role, visible }) => role === 'card' && visible)
      const pages = (await kivo.screen()).context().pages()
      return pages.find((one) => one.url() === shown?.url)
    }, soon)
  return {
    service,
    kivo,
    page,
    card,
    /** The card's window may close before the click is confirmed. */
    onCard: async (name: string) => {
      await vi.waitFor(async () => {
        const button = (await card()).getByRole('button', { name, exact: true })
        await button.waitFor({ timeout: 1000 })
        await button.click().catch((error: Error) => expect(error.message).toMatch(/closed/))
      }, soon)
    },
    callIs: (expected: Partial<ActiveCall>) =>
      vi.waitFor(async () => expect(await run(page, 'callManager.getState()')).toMatchObject(expected), soon),
    /** Waits until Kivo's speaker plays a tone of this pitch. */
    hears: (hertz: number) =>
      vi.waitFor(async () => expect(Math.abs((await page.evaluate<number>(PITCH)) - hertz)).toBeLessThan(25), soon),
    dial: async (number: string) => {
      const field = page.getByRole('textbox', { name: 'Phone number' })
      // While the call before is still ending, the shortcut opens nothing.
      await vi.waitFor(async () => {
        await page.keyboard.press('Control+d')
        await field.waitFor({ timeout: 2000 })
      }, soon)
      await field.fill(number, soon)
      await page.getByRole('dialog').getByRole('button', { name: 'Call', exact: true, disabled: false }).waitFor(soon)
      await page.keyboard.press('Enter')
    },
  }
}

/** The loudest frequency that the remote audio element plays; 0 for silence. */
const PITCH = `(async () => {
  const audio = document.getElementById('kivo-remote-audio')
  if (!audio?.srcObject || audio.paused) return 0
  const context = new AudioContext()
  const analyser = new AnalyserNode(context, { fftSize: 4096, smoothingTimeConstant: 0 })
  context.createMediaStreamSource(audio.srcObject).connect(analyser)
  await new Promise((done) => setTimeout(done, 300))
  const levels = new Float32Array(analyser.frequencyBinCount)
  analyser.getFloatFrequencyData(levels)
  await context.close()
  const loudest = Math.max(...levels)
  return loudest < -70 ? 0 : (levels.indexOf(loudest) * context.sampleRate) / analyser.fftSize
})()`

/** A browser outside the practice. Each page of it is a phone that speaks in a tone of its own. */
export async function outsidePhones({ origin }: Service) {
  const browser = await chromium.launch({
    executablePath: '/usr/bin/chromium',
    args: ['--no-sandbox', '--autoplay-policy=no-user-gesture-required'],
  })
  onTestFinished(() => browser.close())

  return async function openPhone(number: string, tone = 440) {
    const page = await browser.newPage()
    await page.goto(`${origin}/phone?${new URLSearchParams({ number, tone: String(tone) }).toString()}`)
    await sees(page, 'Ready')
    return {
      page,
      press: (name: string) => press(page, name),
      shows: (text: string | RegExp) => sees(page, text),
      async call(line = FRONT_DESK) {
        await page.getByLabel('Line').selectOption(line)
        await press(page, 'Call')
      },
    }
  }
}
