// Devices are stored by name: the browser gives them new ids at every start.

type DeviceKind = 'audioinput' | 'audiooutput'

/** Aliases of whatever the system has chosen. */
const ALIASES = ['default', 'communications']

async function devicesOf(kind: DeviceKind): Promise<MediaDeviceInfo[]> {
  const devices = await navigator.mediaDevices.enumerateDevices()
  return devices.filter((device) => device.kind === kind && device.label && !ALIASES.includes(device.deviceId))
}

const namesOf = async (kind: DeviceKind) => [...new Set((await devicesOf(kind)).map(({ label }) => label))]

export async function listAudioDevices(): Promise<{ microphones: string[]; speakers: string[] }> {
  const [microphones, speakers] = await Promise.all([namesOf('audioinput'), namesOf('audiooutput')])
  return { microphones, speakers }
}

/** Null without a name and for a device that is unplugged: both mean the computer's default. */
export async function deviceIdOf(kind: DeviceKind, name: string | null | undefined): Promise<string | null> {
  if (!name) return null
  const devices = await devicesOf(kind).catch(() => [])
  return devices.find(({ label }) => label === name)?.deviceId ?? null
}

const readPreferences = () => window.kivo.audio.getPreferences().catch(() => null)

export const callSpeakerId = async (): Promise<string | null> =>
  deviceIdOf('audiooutput', (await readPreferences())?.outputDeviceId)

export const callMicrophoneId = async (): Promise<string | null> =>
  deviceIdOf('audioinput', (await readPreferences())?.inputDeviceId)

/** Never rejects: a call goes out on the default microphone rather than not at all. */
export async function getAudioConstraints(): Promise<MediaTrackConstraints> {
  const deviceId = await callMicrophoneId()
  return { echoCancellation: true, noiseSuppression: true, ...(deviceId && { deviceId: { exact: deviceId } }) }
}

/** Null when there is no microphone, or Kivo may not use it. */
export const openMicrophone = async (): Promise<MediaStream | null> =>
  navigator.mediaDevices.getUserMedia({ audio: await getAudioConstraints() }).catch(() => null)
