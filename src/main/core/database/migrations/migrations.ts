/*
 * Joins three lists into one, whose length must equal the newest version.
 */
import { FROM_01 } from './from01.ts'
import { FROM_10 } from './from10.ts'
import { FROM_25 } from './from25.ts'
import type { Migration } from './migration.ts'

export const MIGRATIONS: Migration[] = [...FROM_01, ...FROM_10, ...FROM_25]
