import { installSql } from './index.ts';

// Runs between the build record and the app, which takes the store for the web view's own.
installSql();
