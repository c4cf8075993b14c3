import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'

import type { LogEvent } from '#main/core/logEvent.ts'
import { isRecordObject } from '#shared/values/read.ts'

const QUICK_TIMEOUT_MS = 15_000
const SIGN_TIMEOUT_MS = 120_000
const OUTPUT_LIMIT = 65_536

type HelperAnswer = Record<string, unknown>

export type HelperFailure = { ok: false; code: string }

export interface DeviceKeyHelperDeps {
  /** Where the helper program lies on this computer; null where there is none. */
  path: () => string | null
  info: LogEvent
}

/** Talks to the helper program that keeps keys in the computer's secure chip, one process for each request. */
export function createDeviceKeyHelper({ path, info }: DeviceKeyHelperDeps) {
  let supported: Promise<boolean> | null = null

  const helperPath = () => {
    const file = path()
    return file && existsSync(file) ? file : null
  }

  function run(request: { op: string } & Record<string, string>, timeout: number): Promise<HelperAnswer> {
    const file = helperPath()
    if (!file) return Promise.resolve({ ok: false, code: 'NOT_SUPPORTED' })
    return new Promise((done) => {
      const child = execFile(file, [], { timeout, maxBuffer: OUTPUT_LIMIT }, (error, output) => {
        const tooMuch = (error as NodeJS.ErrnoException | null)?.code === 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER'
        // Once it has printed an answer, its exit status says nothing more.
        if (error && (!output.trim() || tooMuch)) {
          info('device_key_helper_failed', { op: request.op, error: error.message.slice(0, 120) })
          done({ ok: false, code: 'FAILED' })
        } else done(answerOf(output))
      })
      // A helper that ends before it has read everything breaks the pipe; its output still counts.
      child.stdin?.on('error', () => {})
      child.stdin?.end(JSON.stringify(request))
    })
  }

  async function askSupported(): Promise<boolean> {
    const answer = await run({ op: 'supported' }, QUICK_TIMEOUT_MS)
    return answer.ok === true && answer.supported === true
  }

  return {
    /** A positive result is cached for the life of the process; a negative one is checked again. */
    isSupported(): Promise<boolean> {
      if (!helperPath()) return Promise.resolve(false)
      supported ??= askSupported().then((yes) => {
        if (!yes) supported = null
        return yes
      })
      return supported
    },
    async create(): Promise<{ ok: true; publicKey: string; handle: string } | HelperFailure> {
      const answer = await run({ op: 'create' }, QUICK_TIMEOUT_MS)
      const { public_key: publicKey, key: handle } = answer
      return answer.ok === true && typeof publicKey === 'string' && typeof handle === 'string'
        ? { ok: true, publicKey, handle }
        : failureOf(answer)
    },
    async sign(
      handle: string,
      message: string,
      reason: string,
    ): Promise<{ ok: true; signature: string } | HelperFailure> {
      const encoded = Buffer.from(message, 'utf8').toString('base64')
      const answer = await run({ op: 'sign', key: handle, message: encoded, reason }, SIGN_TIMEOUT_MS)
      return answer.ok === true && typeof answer.signature === 'string'
        ? { ok: true, signature: answer.signature }
        : failureOf(answer)
    },
  }
}

export type DeviceKeyHelper = ReturnType<typeof createDeviceKeyHelper>

function answerOf(output: string): HelperAnswer {
  try {
    const answer: unknown = JSON.parse(output.trim())
    if (isRecordObject(answer)) return answer
  } catch {
    // Reported below, like any other invalid output.
  }
  return { ok: false, code: 'FAILED' }
}

function failureOf(answer: HelperAnswer): HelperFailure {
  return { ok: false, code: answer.ok !== true && typeof answer.code === 'string' ? answer.code : 'FAILED' }
}
