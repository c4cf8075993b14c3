/*
 * Builds the note that stands above the locked fields of a registered business, with the support
 * address taken from the configuration.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'

export const brandRegisteredNote = `Registered with the carriers for texting. Email ${kivoConfig.supportEmail} to change these details.`
