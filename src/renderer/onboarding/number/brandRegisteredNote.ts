import { kivoConfig } from '#renderer/data/kivoConfig.ts'

export const brandRegisteredNote = `Registered with the carriers for texting. Email ${kivoConfig.supportEmail} to change these details.`
