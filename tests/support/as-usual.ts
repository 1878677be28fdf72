import { test, usual } from './app'

// Journeys share their process, and with it this one object. What a file has overridden is not meant for the next.
test.override(usual)
