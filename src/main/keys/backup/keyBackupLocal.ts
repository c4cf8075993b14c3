import type { RecordFile } from '#main/keys/recordFile.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

const FIRST_PROMPT_AT_SIGN_IN = 3

/** When to ask a person to turn the backup on. */
export interface KeyBackupPromptState {
  signIns: number
  nextPromptAt: number
  dontAsk: boolean
  /** A new code was made, and the person hasn't said yet that they have noted it. */
  isUnnoted: boolean
}

const wholeFrom = (least: number, value: unknown, otherwise: number) =>
  Number.isSafeInteger(value) && Number(value) >= least ? Number(value) : otherwise

function promptOf(record: unknown): KeyBackupPromptState {
  const { signIns, nextPromptAt, dontAsk, isUnnoted } = recordOf(recordOf(record).prompt)
  return {
    signIns: wholeFrom(0, signIns, 0),
    nextPromptAt: wholeFrom(1, nextPromptAt, FIRST_PROMPT_AT_SIGN_IN),
    dontAsk: dontAsk === true,
    isUnnoted: isUnnoted === true,
  }
}

/** What this computer remembers of each person's key backup, also while they are signed out. */
export function createKeyBackupLocal(file: Pick<RecordFile, 'read' | 'update'>) {
  return {
    /** The backup key that this computer has pinned. */
    pin: async (sub: string) => textOrNull(recordOf(await file.read(sub)).pin),
    setPin: (sub: string, pin: string) => file.update(sub, (record) => ({ ...recordOf(record), pin })),
    prompt: async (sub: string) => promptOf(await file.read(sub)),
    updatePrompt: (sub: string, change: (state: KeyBackupPromptState) => Partial<KeyBackupPromptState>) =>
      file.update(sub, (record) => {
        const state = promptOf(record)
        return { ...recordOf(record), prompt: { ...state, ...change(state) } }
      }),
  }
}

export type KeyBackupLocal = ReturnType<typeof createKeyBackupLocal>
