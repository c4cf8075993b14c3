/*
 * Builds the icons for people, care and specialties as the module loads. Every call passes the
 * same outline and filled paths, so the icons differ only in id and label. pathIcon derives the
 * name from the id, person-minus giving PersonMinusIcon, so a renamed export needs its id changed
 * too.
 */
import { pathIcon } from './pathIcon.ts'
import { undrawn } from './undrawn.ts'

export const PersonIcon = pathIcon('person', 'Person', undrawn)
export const PersonMinusIcon = pathIcon('person-minus', 'Remove person', undrawn)
export const PersonPlusIcon = pathIcon('person-plus', 'Add person', undrawn)
export const PersonShieldIcon = pathIcon('person-shield', 'Administrator', undrawn)
export const ContactCardIcon = pathIcon('contact-card', 'Contact card', undrawn)
export const ContactsIcon = pathIcon('contacts', 'Contacts', undrawn)
export const GroupIcon = pathIcon('group', 'Group', undrawn)
export const TeamIcon = pathIcon('team', 'Team', undrawn)
/**
 * The label gives the meaning in the app, which can't be worked out from the id.
 */
export const HandHeartIcon = pathIcon('hand-heart', 'Crisis care', undrawn)
export const GiftIcon = pathIcon('gift', 'Referral', undrawn)
export const SpecialtyChiroIcon = pathIcon('specialty-chiro', 'Chiropractic', undrawn)
export const SpecialtyMedicalIcon = pathIcon('specialty-medical', 'Medical and wellness', undrawn)
export const SpecialtySpaIcon = pathIcon('specialty-spa', 'Dermatology and med spa', undrawn)
export const SpecialtyTherapyIcon = pathIcon('specialty-therapy', 'Therapy and counselling', undrawn)
