// The application's real entry point, on the real desktop.
import '#main/start.ts'
