import type { Caller, World } from './world.ts'

const staleTokens = (world: World) => world.feature<string[]>('staleSignIns', () => [])

/** From now on, the operations that need a recent sign-in refuse everyone who is signed in. */
export function askForFreshSignIn(world: World): void {
  staleTokens(world).push(...world.records.sessions.map(({ token }) => token))
}

export const needsFreshSignIn = (world: World, { session }: Caller): boolean =>
  staleTokens(world).includes(session.token)
