/*
 * Checks which program opens an address on each platform, without starting any.
 */
import { expect, test } from 'vitest'

import { openerOf } from './openExternal.ts'

test.each([
  { platform: 'linux', target: 'https://kivo.example/?a=1&b=$(id)', opener: 'xdg-open' },
  { platform: 'darwin', target: '/tmp/kivo/Fax 1.pdf', opener: 'open' },
  { platform: 'win32', target: 'https://kivo.example/?a=1&calc.exe', opener: 'rundll32' },
] as const)('on $platform $opener gets the whole address as one argument', ({ platform, target, opener }) => {
  const [program, ...args] = openerOf(platform, target)
  expect(program).toBe(opener)
  // The & and $(id) in the addresses would mean something to a shell, so they must arrive
  // unchanged in one argument.
  expect(args.at(-1)).toBe(target)
})

// None of these is an absolute path or parses as a URL.
test.each(['--help', 'kivo.pdf', ''])('"%s" could be an option and opens nothing', (target) => {
  expect(() => openerOf('linux', target)).toThrow('NOT_AN_ADDRESS')
})
