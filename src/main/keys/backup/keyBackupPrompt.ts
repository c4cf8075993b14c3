import type { WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type { CodeOrigin } from '#shared/account/keyBackup.ts'

import type { KeyBackupService } from './keyBackupCore.ts'
import type { KeyBackupLocal } from './keyBackupLocal.ts'

const PROMPT_AGAIN_AFTER_SIGN_INS = 5

export interface KeyBackupPromptDeps {
  whoIsSignedIn: WhoIsSignedIn
  isUnlocked: () => boolean
  status: KeyBackupService['status']
  local: Pick<KeyBackupLocal, 'prompt' | 'updatePrompt'>
}

/** Asks the person now and then to turn the backup on, at most once for each time that they unlocked Kivo. */
export function createKeyBackupPrompt({ whoIsSignedIn, isUnlocked, status, local }: KeyBackupPromptDeps) {
  let asked = false
  /** Whose unlock was counted since the last lock: after a start, the lock screen and the keys both tell of one. */
  let counted: string | null = null
  const sub = async () => (await whoIsSignedIn())?.sub ?? null

  async function check(): Promise<{ show: boolean; codeOrigin: CodeOrigin; isUnnoted: boolean }> {
    const person = await sub()
    if (!person || asked || !isUnlocked()) return { show: false, codeOrigin: null, isUnnoted: false }
    const { state, codeOrigin } = await status()
    const { signIns, nextPromptAt, dontAsk, isUnnoted } = await local.prompt(person)
    const show = isUnnoted || (!dontAsk && state === 'off' && signIns >= nextPromptAt)
    asked ||= show
    return { show, codeOrigin, isUnnoted }
  }

  async function answer(given: 'never' | 'later' | 'noted'): Promise<void> {
    const person = await sub()
    if (!person) return
    await local.updatePrompt(person, ({ signIns }) => {
      if (given === 'noted') return { isUnnoted: false }
      return given === 'never' ? { dontAsk: true } : { nextPromptAt: signIns + PROMPT_AGAIN_AFTER_SIGN_INS }
    })
  }

  async function noteUnlock(): Promise<void> {
    const person = await sub()
    if (!person || counted === person) return
    counted = person
    asked = false
    await local.updatePrompt(person, ({ signIns }) => ({ signIns: signIns + 1 }))
  }

  const noteLock = () => {
    counted = null
  }

  return { check, answer, noteUnlock, noteLock }
}
