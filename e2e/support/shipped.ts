// The application as people start it, at the desktop that is there.
import '#main/start.ts'
