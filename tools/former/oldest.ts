/** The web view of Android 9, and iPhones and iPads that got their last system in 2018. */
export const OLDEST = { chrome: '69', ios: '12.2' };
