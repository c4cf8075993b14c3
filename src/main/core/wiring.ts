// Features register their listeners and hooks while `features.ts` loads. One that registered later would miss whatever
// arrived before someone happened to load it, so that is an error.
const registered: string[] = []
let closed = false

export function noteRegistration(name: string): void {
  if (closed) throw new Error(`"${name}" was registered after the start. Load its file from features.ts.`)
  registered.push(name)
}

export function closeRegistration(): void {
  closed = true
}

export const registrations = (): string[] => registered.toSorted()
