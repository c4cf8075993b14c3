/*
 * Arranges the visible pages into the sidebar's sections, keeping the order they arrive in. Pages
 * of the top group are split in two, so that the phone group can stand between them.
 */
import type { NavRoute } from './navRoutes.ts'

/** The groups that fold. */
export type NavGroupId = 'phone' | 'forms' | 'more'

export type NavSection =
  | { id: 'day' | 'people' | 'bottom'; routes: NavRoute[] }
  | { id: NavGroupId; label: string; routes: [NavRoute, ...NavRoute[]] }

/**
 * These ids go to the people section; any other page of the top group lands in the day section.
 */
const PEOPLE = ['contacts', 'team-chat']

/** The sidebar from top to bottom; a section without pages isn't there. */
export function navSections(routes: readonly NavRoute[]): NavSection[] {
  const inGroup = (group: NavRoute['group']) => routes.filter((route) => route.group === group)
  const plain = (id: 'day' | 'people' | 'bottom', own: NavRoute[]): NavSection[] =>
    own[0] ? [{ id, routes: own }] : []
  const folding = (id: NavGroupId, label: string): NavSection[] => {
    // Taking the first page apart proves to the compiler that the list isn't empty, as the section
    // type demands. Without practice-only pages, the forms group vanishes here.
    const [first, ...rest] = inGroup(id)
    return first ? [{ id, label, routes: [first, ...rest] }] : []
  }
  const top = inGroup('top')
  return [
    ...plain(
      'day',
      top.filter(({ id }) => !PEOPLE.includes(id)),
    ),
    ...folding('phone', 'Phone'),
    ...plain(
      'people',
      top.filter(({ id }) => PEOPLE.includes(id)),
    ),
    ...folding('forms', 'Forms'),
    ...folding('more', 'More'),
    ...plain('bottom', inGroup('bottom')),
  ]
}
