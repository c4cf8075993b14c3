type Headers = Readonly<Record<string, string>>
type DeviceHeaderProvider = (token: string) => Headers | Promise<Headers>

const PLATFORM_WORDS: Readonly<Record<string, string>> = { darwin: 'mac', win32: 'windows' }

let identity: Headers = {}
let deviceHeader: DeviceHeaderProvider = () => ({})

/** The headers that identify this build to the service. */
export const clientIdentity = {
  set: (version: string, platform: string) => {
    const release = /^\d+\.\d+\.\d+/.exec(version.trim())?.[0]
    identity = release ? { 'X-Kivo-Client': `kivo-desktop/${release} (${PLATFORM_WORDS[platform] ?? 'linux'})` } : {}
  },
  headers: () => identity,
  reset: () => {
    identity = {}
  },
}

/** The session store knows which device a token's practice and person have here. */
export function setDeviceHeaderProvider(provider: DeviceHeaderProvider): void {
  deviceHeader = provider
}

export async function deviceHeaderForToken(token: string | null | undefined): Promise<Headers> {
  if (!token) return {}
  try {
    return await deviceHeader(token)
  } catch {
    return {}
  }
}
