/*
 * Changes the account password and moves the person's private keys to it in one request. Each try
 * reads the salt and all wrapped copies from the service, opens them with the key held in memory,
 * encrypts them under a key derived from the new password, and posts both together. Local state
 * follows only once the change is known to have taken effect: `send` then calls `adopt`, after a
 * refusal `undo`, and when the outcome stays unclear neither. An account without salt or copies
 * skips the key work.
 */
import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { fromB64Loose, toB64 } from '#main/core/crypto/base64.ts'
import { encryptField, generateSalt, type PasswordKey } from '#main/core/crypto/lineCrypto.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import type { LineKeyOperations } from '#main/keys/keyOperations.ts'
import type { SignedIn, WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type { DeviceSigning } from '#main/keys/signing/deviceSigningCore.ts'
import type { KeyCopy, PasswordChangeBody, WrappedPrivateKey } from '#shared/account/keyApi.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { errorCodeIn, errorMessageIn, listOf, numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

/**
 * Counted with `length`, so in UTF-16 units. The message in `changePassword` spells the number out
 * and has to change with it.
 */
const LEAST_CHARACTERS = 8
/** After a lost answer the service may still be at work. */
const LOOK_AGAIN_AFTER_MS = [0, 1000, 3000, 6000]

/**
 * Also the list of codes that `isDecision` accepts as a refusal in a 5xx answer. Adding a code
 * here therefore changes when a server error counts as "password unchanged", as well as the
 * wording.
 */
const MESSAGES: Record<string, string> = {
  WRONG_PASSWORD: 'Current password is wrong.',
  WEAK_PASSWORD: 'Choose a stronger password.',
  SAME_PASSWORD: 'Choose a password you haven’t just used.',
  RATE_LIMITED: 'Too many tries. Wait a few minutes.',
  PASSWORD_CHANGE_UNAVAILABLE: 'Password changes aren’t available right now. Try again later.',
  NO_PASSWORD: 'This account signs in without a password.',
  LOAD_FAILED: 'Couldn’t reach Kivo. Try again.',
  LOCKED: 'Unlock your messages first, then change your password.',
  STALE_KEY: 'Your password was changed on another device. Sign out and back in here first.',
  UNKNOWN:
    'The connection broke, so Kivo can’t tell whether your password changed. Sign out, then sign in with the new one. If that fails, the old one still works.',
}

/**
 * The code is for the program, the message is what the person reads. A code without an entry in
 * `MESSAGES` gets the general sentence unless the caller passes its own.
 */
class PasswordChangeError extends Error {
  readonly code: string

  constructor(code: string, message = MESSAGES[code] ?? 'Your password wasn’t changed. Try again.') {
    super(message)
    this.code = code
  }
}

export interface PasswordChangeDeps {
  whoIsSignedIn: WhoIsSignedIn
  lineKeys: Pick<LineKeyOperations, 'isUnlocked' | 'currentSaltB64' | 'unwrapSecret' | 'adoptPasswordKey' | 'reopenAll'>
  derive: (password: string, salt: Uint8Array) => Promise<PasswordKey>
  rootRewrap: Pick<DeviceSigning, 'prepareRootRewrap' | 'abandonRootRewrap' | 'commitRootRewrap'>
  /** Whether it is the account's password; "unknown" when it couldn't be checked. */
  verifyAccountPassword: (password: string) => Promise<'accepted' | 'rejected' | 'unknown'>
  /** For copies that only an earlier password opens. */
  keepSalt: (salt: string) => void
  wait: (ms: number) => Promise<unknown>
  info: LogEvent
}

/** Only a line's copies carry a line id. */
type Copy = KeyCopy & { line_id?: string }
/**
 * These names are at once the keys of `Loaded.copies` and the field names in the request body.
 */
type Kind = 'line_keys' | 'practice_keys' | 'inbox_keys'

interface Loaded {
  /**
   * Null when the service has none stored or answered that there is nothing for this person.
   */
  salt: string | null
  copies: Record<Kind, Copy[]>
}

/**
 * Null if the nonce, the ciphertext or the public key is missing, and the list readers then leave
 * the entry out. A copy without a version counts as version 1.
 */
function copyFromApi(value: unknown): Copy | null {
  const copy = recordOf(value)
  const [nonce, ciphertext, public_key_b64] = [copy.nonce, copy.ciphertext, copy.public_key_b64].map(textOrNull)
  if (!nonce || !ciphertext || !public_key_b64) return null
  return { key_version: numberOrNull(copy.key_version) ?? 1, public_key_b64, nonce, ciphertext }
}

const copiesFromApi = (value: unknown): Copy[] => listOf(value).flatMap((one) => copyFromApi(one) ?? [])

const lineCopiesFromApi = (value: unknown): Copy[] =>
  listOf(value).flatMap((one) => {
    // A line's copy is useless without its line id, because the service couldn't tell which line
    // the rewrapped one belongs to.
    const [copy, line_id] = [copyFromApi(one), textOrNull(recordOf(one).line_id)]
    return copy && line_id ? [{ line_id, ...copy }] : []
  })

/**
 * Changes the password and, in the same request, rewraps every copy of the person's keys. Nothing changes locally until
 * the service has accepted it.
 */
export function createPasswordChange(deps: PasswordChangeDeps) {
  const { lineKeys, rootRewrap, info } = deps
  // Shared by all calls on this instance, so that two changes can't both rewrap from the same
  // starting salt.
  const inTurn = createInTurn()

  async function changePassword(current: string, next: string): Promise<{ keysRewrapped: boolean }> {
    // Both checks come before any request, so a password that is too short or unchanged costs no
    // try at the service.
    if (next.length < LEAST_CHARACTERS) throw new PasswordChangeError('WEAK_PASSWORD', 'Use at least 8 characters.')
    if (next === current) throw new PasswordChangeError('SAME_PASSWORD')
    const me = await deps.whoIsSignedIn()
    if (!me) throw new Error('No active session')
    // Copies that changed meanwhile are read and wrapped once more.
    for (const isLast of [false, true]) {
      // `send` returns null only while `isLast` is false. The second round therefore returns or
      // throws, and a second KEYS_CHANGED reaches the person as an error.
      const done = await attempt(me, current, next, isLast)
      if (done) return done
    }
    throw new PasswordChangeError('KEYS_CHANGED')
  }

  /** Null when the service's copies changed after they were rewrapped. */
  async function attempt(
    me: SignedIn,
    current_password: string,
    new_password: string,
    isLast: boolean,
  ): Promise<{ keysRewrapped: boolean } | null> {
    const body = { current_password, new_password }
    const loaded = await load(me)
    // With no salt and no copies there is nothing to rewrap, so the change goes through even while
    // the keys are locked. The null `change` later makes `hasTaken` test the password instead of
    // the salt.
    if (!loaded.salt && Object.values(loaded.copies).every((copies) => copies.length === 0))
      return send(me, body, null, isLast)

    const held = lineKeys.currentSaltB64()
    if (!lineKeys.isUnlocked() || !held) throw new PasswordChangeError('LOCKED')
    // Another salt at the service means that the key in memory belongs to a password that has
    // since been replaced. It must not be the basis for new copies.
    if (loaded.salt && !isSalt(loaded.salt, held)) throw new PasswordChangeError('STALE_KEY')

    // New for each attempt. It also serves as a marker: if the answer gets lost, finding this salt
    // at the service shows that this very change was stored.
    const salt = generateSalt()
    const key = await deps.derive(new_password, salt)
    let adopted = false
    try {
      const keys = rewrapAll(loaded.copies, key)
      // The signing root is prepared before the request, while the old key can still open it. Only
      // the result "prepared" needs a later commit or abandon; a failure ends the attempt before
      // anything is sent.
      const prepared = await rootRewrap
        .prepareRootRewrap(lineKeys.unwrapSecret, (privateKey) => encryptField(privateKey, key))
        .catch((error: unknown) => {
          info('signing_root_rewrap_prepare_failed', { error: String(error) })
          return 'failed' as const
        })
      if (prepared === 'failed') throw new PasswordChangeError('LOAD_FAILED')
      // `held` stands in for the old salt when the service has copies but named no salt. `keys`
      // also carries the list of unreadable copies, so the service is told which ones were not
      // rewrapped.
      const whole = { ...body, old_salt: loaded.salt ?? held, new_salt: toB64(salt), ...keys }
      const change: Change = {
        newSalt: toB64(salt),
        undo: async () => void (prepared === 'prepared' && (await rootRewrap.abandonRootRewrap())),
        adopt: async () => {
          // From here on the line keys use the new key. `adopted` is set directly afterwards, so
          // that an error in a later step can't make the `finally` block forget a key that is in
          // use.
          lineKeys.adoptPasswordKey(key, salt)
          adopted = true
          // The password has already changed at this point, so a commit that fails or returns
          // false is only logged and doesn't turn the change into an error.
          if (prepared === 'prepared' && !(await rootRewrap.commitRootRewrap().catch(() => false)))
            info('signing_root_rewrap_deferred')
          // The copies in the person's other practices stay under the old password.
          deps.keepSalt(held)
          // Copies that didn't open are stored anew where this computer holds their keys.
          if (Object.values(keys.unreadable).some((copies) => copies.length > 0))
            lineKeys.reopenAll().catch(warnOf(info, 'key_vault_reopen_failed'))
        },
      }
      // The `await` matters: without it, `finally` would run while the request is still under way
      // and forget the key before `adopt` could take it over.
      return await send(me, whole, change, isLast)
    } finally {
      // Covers refusals, unknown outcomes and errors while rewrapping. Once adopted, the key
      // belongs to `lineKeys`.
      if (!adopted) key.forget()
    }
  }

  async function load({ request }: SignedIn): Promise<Loaded> {
    const salt = await request('/users/me/key-salt')
    const lines = await request('/users/me/line-keys')
    const practice = await request('/practice-key')
    const inbox = await request('/inbox-keys/me')
    // A copy that can't be read now would stay under the old password, which nobody has any more.
    const hasNone = (answer: ApiResponse) =>
      answer.status === 404 || (answer.status === 403 && errorCodeIn(answer.data) === 'NO_PRACTICE_CONTEXT')
    // The line keys must be answered with success. For the other three a 404, or a 403 with
    // NO_PRACTICE_CONTEXT, means that there are none; any other failure stops the change before a
    // key is touched.
    if (!succeeded(lines) || [salt, practice, inbox].some((answer) => !succeeded(answer) && !hasNone(answer)))
      throw new PasswordChangeError('LOAD_FAILED')
    const dataOf = (answer: ApiResponse) => recordOf(succeeded(answer) ? answer.data : null)
    return {
      salt: textOrNull(dataOf(salt).salt),
      copies: {
        line_keys: lineCopiesFromApi(dataOf(lines).keys),
        practice_keys: copiesFromApi(dataOf(practice).wrapped_private_keys),
        inbox_keys: copiesFromApi(dataOf(inbox).wrapped_private_keys),
      },
    }
  }

  /** Rewraps every copy under the new password, and lists those that the current one doesn't open. */
  function rewrapAll(copies: Loaded['copies'], key: PasswordKey) {
    const lines = rewrap(copies.line_keys, key)
    const practice = rewrap(copies.practice_keys, key)
    const inbox = rewrap(copies.inbox_keys, key)
    const all = [lines, practice, inbox]
    if (all.some(({ unreadable }) => unreadable.length > 0)) {
      // If nothing opens at all, the key in memory is the wrong one. Example: 3 lines rewrapped
      // and 1 practice copy unreadable goes on and reports the one; 0 rewrapped and 1 unreadable
      // stops with LOCKED.
      if (all.every(({ rewrapped }) => rewrapped.length === 0)) throw new PasswordChangeError('LOCKED')
      const [lineCount, practiceCount, inboxCount] = all.map(({ unreadable }) => unreadable.length)
      info('password_change_unreadable_copies', { lines: lineCount, practice: practiceCount, inbox: inboxCount })
    }
    return {
      line_keys: lines.rewrapped,
      practice_keys: practice.rewrapped,
      inbox_keys: inbox.rewrapped,
      unreadable: {
        line_keys: lines.unreadable,
        practice_keys: practice.unreadable,
        inbox_keys: inbox.unreadable,
      },
    } as Required<Pick<PasswordChangeBody, Kind | 'unreadable'>>
  }

  function rewrap(copies: Copy[], key: PasswordKey) {
    const rewrapped: Copy[] = []
    const unreadable: { line_id?: string; key_version: number }[] = []
    // Nonce and ciphertext are taken out here, so that `copy` keeps only the id, version and
    // public key, and the new pair from `encryptField` is added to those.
    for (const { nonce, ciphertext, ...copy } of copies) {
      const privateKey = opened({ nonce, ciphertext })
      if (privateKey) rewrapped.push({ ...copy, ...encryptField(privateKey, key) })
      else unreadable.push({ ...(copy.line_id ? { line_id: copy.line_id } : {}), key_version: copy.key_version })
      // Each plain private key is wiped before the next copy is opened, so at most one is in
      // memory from this loop.
      zero(privateKey)
    }
    return { rewrapped, unreadable }
  }

  // Turns the error of a copy that doesn't open into null, so that one bad copy is listed as
  // unreadable instead of ending the whole change.
  function opened(copy: WrappedPrivateKey): Buffer | null {
    try {
      return lineKeys.unwrapSecret(copy)
    } catch {
      return null
    }
  }

  // Posts the change and settles it: returns a result when it took effect, null when the caller
  // should read the copies again, and throws otherwise.
  async function send(
    me: SignedIn,
    body: PasswordChangeBody,
    change: Change | null,
    isLast: boolean,
  ): Promise<{ keysRewrapped: boolean } | null> {
    const answer = await me.request('/me/password', { method: 'POST', body })
    const { ok, keys_rewrapped } = recordOf(answer.data)
    const code = errorCodeIn(answer.data)
    // A success counts only with `ok: true`. A 200 without it is as unclear as a timeout, and
    // `hasTaken` then has to find out. NOT_SENT is clear, as the request never left.
    const isClear = succeeded(answer) ? ok === true : code === 'NOT_SENT' || isDecision(answer)
    if (!isClear && !(await hasTaken(me, body.new_password, change))) {
      // Keep the prepared copy of the signing root: if the change did take effect, it is the only one that opens.
      info('password_change_unknown', { status: answer.status })
      // Thrown without `undo` or `adopt`, since either one could be wrong.
      throw new PasswordChangeError('UNKNOWN')
    }
    // Reached by a confirmed success, or by an unclear answer after `hasTaken` found the change in
    // place. In the second case the answer can't say whether keys were rewrapped, so having sent
    // them decides.
    if (succeeded(answer) || !isClear) {
      await change?.adopt()
      const keysRewrapped = isClear ? Boolean(keys_rewrapped) : change !== null
      info('password_changed', { keys_rewrapped: keysRewrapped })
      return { keysRewrapped }
    }

    // Comes before the retry too, because the next attempt prepares the root again under another
    // new key.
    await change?.undo()
    if (code === 'KEYS_CHANGED' && !isLast) return null
    if (code === 'NOT_SENT') throw new PasswordChangeError('LOAD_FAILED')
    const message = errorMessageIn(answer.data)
    // The wording in `MESSAGES` wins over the service's own message. Passing undefined, not null,
    // lets the constructor's default sentence apply.
    throw new PasswordChangeError(code ?? 'FAILED', MESSAGES[code ?? ''] ?? message ?? undefined)
  }

  /** Whether the service refused the change, as opposed to failing. */
  function isDecision(answer: ApiResponse): boolean {
    // Status 0 and 408 leave open whether the request was handled. Example: a 400 is a refusal
    // even without a code, a 503 is one only with a listed code such as RATE_LIMITED.
    const { status } = answer
    if (status === 0 || status === 408) return false
    return status < 500 || (errorCodeIn(answer.data) ?? '') in MESSAGES
  }

  /**
   * After a lost response, the new salt (or, without keys, the password itself) shows whether the change took effect.
   */
  async function hasTaken({ request }: SignedIn, password: string, change: Change | null): Promise<boolean> {
    // Four looks, the first at once, with 10 seconds of waiting in total. One match is enough.
    for (const ms of LOOK_AGAIN_AFTER_MS) {
      await deps.wait(ms)
      if (!change) {
        // Both "rejected" and "unknown" lead to another look, since the service may not have
        // finished.
        if ((await deps.verifyAccountPassword(password)) === 'accepted') return true
        continue
      }
      const { data } = await request('/users/me/key-salt')
      if (isSalt(recordOf(data).salt, change.newSalt)) return true
    }
    // Means "not confirmed", not "refused", which is why `send` reports UNKNOWN.
    return false
  }

  return {
    /** One at a time. Only the error's message reaches the person. */
    changePassword: (current: string, next: string) => inTurn('password', () => changePassword(current, next)),
  }
}

interface Change {
  /**
   * In base64, for comparison with what the service lists after a lost answer.
   */
  newSalt: string
  /** The password is unchanged, so the preparation is rolled back. */
  undo: () => Promise<void>
  /**
   * Runs once the change is known to be in effect, and switches this computer to the new key.
   */
  adopt: () => Promise<void>
}

/** Other devices may write the same bytes in another alphabet. */
function isSalt(given: unknown, salt: string): boolean {
  // Compares decoded bytes, not text. A value that can't be decoded, as after a failed request,
  // matches nothing.
  const bytes = fromB64Loose(given)
  return bytes !== null && fromB64Loose(salt)?.equals(bytes) === true
}
