/**
 * Holds the wording for updates: UPDATE_COPY for the toasts and the banner, WAITING_COPY for what
 * holds an install up, and STATUS_COPY for the settings. Texts that depend on a version or a
 * percentage are functions. Where the version may be null they word the sentence without it, as
 * `named` does with "the update".
 */
const named = (version: string | null) => (version ? `Kivo ${version}` : 'the update')

export const UPDATE_COPY = {
  checking: 'Checking for updates…',
  upToDate: (version: string | null) => `You’re up to date${version ? ` (${version})` : ''}`,
  // Prints `percent` as given, so the caller rounds it. Only undefined leaves it out; 0 still
  // shows as 0%.
  downloading: (version: string | null, percent?: number) =>
    `Downloading ${named(version)}…${percent === undefined ? '' : ` ${percent}%`}`,
  checkFailed: 'Couldn’t check for updates. Try again.',
  downloadFailed: 'Couldn’t download the update. Try again.',
  cantUpdate: 'This copy of Kivo can’t update itself.',
  ready: (version: string) => `Kivo ${version} is ready`,
  unfinished: (version: string) => `Kivo ${version} didn’t finish installing`,
  installing: 'Installing update… Kivo will reopen by itself.',
  restart: 'Restart to update',
  restartNow: 'Restart now',
  tonight: 'Install tonight',
  later: 'Later',
  // `when` stands in mid-sentence, so it has to be a phrase without a full stop.
  chosenTonight: (when: string) => `Kivo will update ${when}. You can change this in Settings.`,
  chosenLater: 'We’ll remind you tomorrow morning.',
  restartAfterCall: 'Restart after your call',
  restartsAfterCall: 'Restarts after your call',
  gettingReady: 'Getting it ready…',
  restarting: 'Restarting…',
}

/**
 * updateScheduleView looks these up by the status's `waitingFor`, so each reason needs its text
 * here.
 */
export const WAITING_COPY = {
  call: 'Waiting for the call to end.',
  sending: 'Waiting for a message to finish sending.',
  uploading: 'Waiting for an upload to finish.',
  in_use: 'Waiting until no one is using this computer.',
  needs_admin: 'Installing needs an administrator on this computer. Choose Restart now when one is here.',
}

/** One line for the settings; null where there is nothing to say. */
export const STATUS_COPY = {
  available: (version: string | null) =>
    version ? `Version ${version} is available and downloading.` : 'An update is available and downloading.',
  // Rounds here because updateStatusText passes the raw number: 41.6 reads 42% in the settings,
  // while the toast rounds down to 41%.
  downloading: (percent: number | undefined) =>
    `Downloading the update${percent === undefined ? '' : ` (${Math.round(percent)}%)`}…`,
  downloaded: (version: string | null) => (version ? `Version ${version} is ready.` : 'An update is ready.'),
  notAvailable: 'You have the latest version.',
  error: "Couldn't check for updates. Try again later.",
  disabled: 'Updates are managed outside the app on this computer.',
}
