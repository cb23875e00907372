/** The two kinds of account: by their providers, as a configuration names them. */
export const PROVIDER_WZ_AUTH = 'Ferrun';
export const PROVIDER_ZAM_AUTH = 'ZAM';

// Times in seconds.

/** A token is renewed after this time. One that is older counts as failed. */
export const WZ_TOKEN_REFRESH_INTERVAL_SEC = 1800;
/** The shortest time between two renewals that aren't forced. */
export const WZ_ANY_REQ_THROTTLE_DURATION = 120;
/** After a 401 has led to a new token, others are ignored for this time. */
export const COMMS401_IGNORE_DUR = 900;
