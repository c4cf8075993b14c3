import { currentVersion, keyOf } from './keyRecords.ts'
import { ok, refuse, type Routes } from './router.ts'
import { signedIn, type World } from './world.ts'

export interface Line {
  id: string
  practiceId: string
  displayName: string
  number: string
  members: string[]
}

export const lineRecords = (world: World) =>
  world.feature<Line[]>('lines', () => [
    {
      id: 'willow-front',
      practiceId: 'willow',
      displayName: 'Front desk',
      number: '+15035550110',
      members: ['kivo:dana', 'kivo:sam'],
    },
    { id: 'willow-dana', practiceId: 'willow', displayName: 'Dana', number: '+15035550111', members: ['kivo:dana'] },
    {
      id: 'harbor-main',
      practiceId: 'harbor',
      displayName: 'Main line',
      number: '+15035550120',
      members: ['kivo:robin', 'kivo:dana'],
    },
  ])

export const linesOf = (world: World, practiceId: string, sub: string): Line[] =>
  lineRecords(world).filter((one) => one.practiceId === practiceId && one.members.includes(sub))

export function lineRoutes(world: World): Routes {
  const answer = (line: Line) => {
    const key = keyOf(world, { scope_type: 'line', scope_id: line.id })
    return {
      id: line.id,
      display_name: line.displayName,
      telnyx_number: line.number,
      public_key_b64: currentVersion(key)?.public_key_b64 ?? null,
      key_version: currentVersion(key)?.key_version ?? null,
      key_rotation_required: key?.rotationRequired ?? false,
    }
  }
  const lineOf = (practiceId: string, sub: string, id: string | undefined) =>
    linesOf(world, practiceId, sub).find((one) => one.id === id)

  return {
    'GET /lines': signedIn(world, (_request, { practiceId, person }) =>
      ok({ lines: linesOf(world, practiceId, person.sub).map(answer) }),
    ),
    'GET /lines/:id': signedIn(world, ({ params }, { practiceId, person }) => {
      const line = lineOf(practiceId, person.sub, params.id)
      return line ? ok(answer(line)) : refuse(404, 'LINE_NOT_FOUND')
    }),
    'GET /lines/:id/members': signedIn(world, ({ params }, { practiceId, person }) => {
      const line = lineOf(practiceId, person.sub, params.id)
      return line ? ok({ members: line.members.map((user_id) => ({ user_id })) }) : refuse(404, 'LINE_NOT_FOUND')
    }),
  }
}
